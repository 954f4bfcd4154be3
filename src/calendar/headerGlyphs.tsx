import Svg, { Circle, Path } from 'react-native-svg';
import { Drawing, type IconProps } from '../ui/icons';

// The header's icons stand side by side, so they are sized by their visible part (the "ink"), with equally thick lines.

export const ICON_BOX = 24;
/** The height that a glyph's ink takes on the screen, in points. */
const HEADER_GLYPH_BAND = 18;
const INBOX_BAND = 17;
// The height of each icon's ink, in the units of its drawing.
const INBOX_INK = 18;
const GEAR_INK = 20;
const STOPWATCH_INK = 18;
/** Line width of the header's icons, in points on the screen. */
export const HEADER_GLYPH_STROKE = 1.4;

function headerGlyphSize(ink: number, band = HEADER_GLYPH_BAND): number {
  return Math.round((band * ICON_BOX) / ink);
}

/** Converts the icons' line width on the screen to the units of a drawing that is shown at `size`. */
export function headerGlyphStroke(size: number): number {
  return (HEADER_GLYPH_STROKE * ICON_BOX) / size;
}

export const INBOX_GLYPH_SIZE = headerGlyphSize(INBOX_INK, INBOX_BAND);
export const GEAR_GLYPH_SIZE = headerGlyphSize(GEAR_INK);
export const STOPWATCH_GLYPH_SIZE = headerGlyphSize(STOPWATCH_INK);

const INBOX = {
  line: 'M6.9 3.75h10.2a1.6 1.6 0 0 1 1.46.95L21 12.6v5.15a2.5 2.5 0 0 1-2.5 2.5h-13a2.5 2.5 0 0 1-2.5-2.5V12.6l2.44-7.9a1.6 1.6 0 0 1 1.46-.95zM3.1 13h4.65a1 1 0 0 1 .9.56l.7 1.38a1 1 0 0 0 .9.56h3.5a1 1 0 0 0 .9-.56l.7-1.38a1 1 0 0 1 .9-.56h4.65',
};

export function InboxGlyph(props: IconProps) {
  return <Drawing shape={INBOX} {...props} />;
}

export const STOPWATCH_DIAL = { cx: 12, cy: 13.2, r: 7.1 };

interface StopwatchProps {
  size: number;
  color: string;
  strokeWidth: number;
  hand: boolean;
}

export function StopwatchGlyph({ size, color, strokeWidth, hand }: StopwatchProps) {
  const { cx, cy, r } = STOPWATCH_DIAL;
  return (
    <Svg width={size} height={size} viewBox={`0 0 ${ICON_BOX} ${ICON_BOX}`} fill="none" aria-hidden>
      <Circle cx={cx} cy={cy} r={r} stroke={color} strokeWidth={strokeWidth} />
      <Path
        d={`M9.75 3.7h4.5M12 3.7v2.4M17.4 7.4l1.3-1.3${hand ? `M${cx} ${cy}V9.4` : ''}`}
        stroke={color}
        strokeWidth={strokeWidth}
        strokeLinecap="round"
      />
    </Svg>
  );
}
