import type { StyleProp, ViewStyle } from 'react-native';
import Svg, { Circle, G, Path } from 'react-native-svg';
import { LINE_WIDTH, SHAPES, type Shape } from './iconShapes';

export interface IconProps {
  /** The icon's width and height, in points. `width` and `height` override it. */
  size?: number;
  width?: number;
  height?: number;
  color?: string;
  /** Colour of the lines, when it differs from `color`. */
  stroke?: string;
  /** In units of the grid, which is 24 wide. */
  strokeWidth?: number;
  style?: StyleProp<ViewStyle>;
}

const ROUND = { strokeLinecap: 'round', strokeLinejoin: 'round' } as const;

interface DrawingProps extends IconProps {
  shape: Shape;
  /** Empty room around the grid, in its units. */
  margin?: number;
}

export function Drawing({
  shape,
  margin = 0,
  size = 24,
  width = size,
  height = size,
  color = 'black',
  stroke = color,
  strokeWidth = shape.width ?? LINE_WIDTH,
  style,
}: DrawingProps) {
  const side = 24 + 2 * margin;
  const { line, mark, fill, turn = 0 } = shape;
  return (
    <Svg
      width={width}
      height={height}
      viewBox={`${-margin} ${-margin} ${side} ${side}`}
      fill="none"
      // In a browser the icon would otherwise shrink to make room for a long text beside it.
      style={[{ flexShrink: 0 }, style]}
      aria-hidden
    >
      <G transform={turn ? `rotate(${turn} 12 12)` : undefined} {...ROUND}>
        {fill && <Path d={fill} fill={color} />}
        <Path d={line} stroke={stroke} strokeWidth={strokeWidth} />
        {mark && <Path d={mark} stroke={stroke} strokeWidth={strokeWidth * 1.35} />}
      </G>
    </Svg>
  );
}

const icon = (shape: Shape) => (props: IconProps) => <Drawing shape={shape} {...props} />;

export const ArchiveIcon = icon(SHAPES.archive);
export const ArrowLeftIcon = icon(SHAPES.arrowLeft);
export const ArrowToBookmarkIcon = icon(SHAPES.arrowToBookmark);
export const BellIcon = icon(SHAPES.bell);
export const BellOffIcon = icon(SHAPES.bellOff);
export const BookmarkIcon = icon(SHAPES.bookmark);
export const CameraIcon = icon(SHAPES.camera);
/** @offered */
export const CaretRightIcon = icon(SHAPES.caretRight);
export const ChartIcon = icon(SHAPES.chart);
export const CheckmarkIcon = icon(SHAPES.checkmark);
export const CheckmarkStrokeIcon = icon(SHAPES.checkmarkStroke);
/** Points right. */
export const ChevronIcon = icon(SHAPES.chevron);
export const ClockIcon = icon(SHAPES.clock);
export const CrossIcon = icon(SHAPES.cross);
export const DailyIcon = icon(SHAPES.daily);
export const DateFormatIcon = icon(SHAPES.dateFormat);
export const DesktopIcon = icon(SHAPES.desktop);
export const DragIcon = icon(SHAPES.drag);
export const EditIcon = icon(SHAPES.edit);
export const EyeIcon = icon(SHAPES.eye);
export const EyeOffIcon = icon(SHAPES.eyeOff);
export const FirstDayIcon = icon(SHAPES.firstDay);
export const GearIcon = icon(SHAPES.gear);
export const KeyIcon = icon(SHAPES.key);
export const KeyboardIcon = icon(SHAPES.keyboard);
/** @offered */
export const LabelIcon = icon(SHAPES.label);
export const ListIcon = icon(SHAPES.list);
export const LockIcon = icon(SHAPES.lock);
export const MutedIcon = icon(SHAPES.muted);
export const NoteIcon = icon(SHAPES.note);
export const PaperclipIcon = icon(SHAPES.paperclip);
export const PauseIcon = icon(SHAPES.pause);
export const PersonIcon = icon(SHAPES.person);
export const PhotosIcon = icon(SHAPES.photos);
/** @offered */
export const PinIcon = icon(SHAPES.pin);
export const PlayIcon = icon(SHAPES.play);
export const PlusIcon = icon(SHAPES.plus);
/** @offered */
export const RemoveIcon = icon(SHAPES.remove);
/** The middle is left empty for the day's number. */
export const ReturnToTodayIcon = icon(SHAPES.returnToToday);
export const ShareIcon = icon(SHAPES.share);
export const SharedIcon = icon(SHAPES.shared);
export const ShieldIcon = icon(SHAPES.shield);
export const SlidersIcon = icon(SHAPES.sliders);
export const SortIcon = icon(SHAPES.sort);
export const SoundIcon = icon(SHAPES.sound);
export const TrashIcon = icon(SHAPES.trash);
export const UndoIcon = icon(SHAPES.undo);

/** An arrow against a bar: to the top of a list, or to its bottom. */
export function ArrowToLineIcon({ direction = 'up', ...props }: IconProps & { direction?: 'up' | 'down' }) {
  return <Drawing shape={{ ...SHAPES.arrowToLine, turn: direction === 'down' ? 180 : 0 }} {...props} />;
}

// The globe "public" of the Material Design icons.
const GLOBE =
  'M12 2C6.48 2 2 6.48 2 12s4.48 10 10 10 10-4.48 10-10S17.52 2 12 2zm-1 17.93c-3.95-.49-7-3.85-7-7.93 0-.62.08-1.21.21-1.79L9 15v1c0 1.1.9 2 2 2v1.93zm6.9-2.54c-.26-.81-1-1.39-1.9-1.39h-1v-3c0-.55-.45-1-1-1H8v-2h2c.55 0 1-.45 1-1V7h2c1.1 0 2-.9 2-2v-.41c2.93 1.19 5 4.06 5 7.41 0 2.08-.8 3.97-2.1 5.39z';

export function LanguageIcon({ size = 24, width = size, height = size, color = 'black', style }: IconProps) {
  return (
    <Svg width={width} height={height} viewBox="0 0 24 24" fill="none" style={style} aria-hidden>
      <Path d={GLOBE} fill={color} />
    </Svg>
  );
}

/** The stroke grows with the size and touches the edge from inside. */
export function DashedCircle({ size = 26, color = '#888', style }: IconProps) {
  const line = size / 17;
  return (
    <Svg width={size} height={size} viewBox={`0 0 ${size} ${size}`} style={style} aria-hidden>
      <Circle
        cx={size / 2}
        cy={size / 2}
        r={size / 2 - line / 2}
        fill="none"
        stroke={color}
        strokeWidth={line}
        strokeDasharray={[2 * line, 2 * line]}
      />
    </Svg>
  );
}

const DASHED_PAGE =
  'M2.75 2.25A1.25 1.25 0 0 1 4 1h5.5L14 5.5v8.25A1.25 1.25 0 0 1 12.75 15H4a1.25 1.25 0 0 1-1.25-1.25z';
const DASHED_FOLD = 'M9.5 1v3.25a1.25 1.25 0 0 0 1.25 1.25H14';

export function DashedNote({ size = 26, color = '#888', strokeWidth = 1.5, style }: IconProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 16 16" fill="none" style={style} aria-hidden>
      {[DASHED_PAGE, DASHED_FOLD].map((outline) => (
        <Path key={outline} d={outline} stroke={color} strokeWidth={strokeWidth} strokeDasharray={[2, 2]} {...ROUND} />
      ))}
    </Svg>
  );
}
