import type { StyleProp, ViewStyle } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import type { IconProps } from '../ui/icons';

// Icons that only rows of the settings use.

function RowIcon({ line, size = 24, color = 'black', style }: IconProps & { line: string }) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" fill="none" style={style} aria-hidden>
      <Path d={line} stroke={color} strokeWidth={1.8} strokeLinecap="round" strokeLinejoin="round" />
    </Svg>
  );
}

const drawing = (line: string) => (props: IconProps) => <RowIcon {...props} line={line} />;

export function ThemeIcon({
  size = 24,
  color = 'black',
  style,
}: {
  size?: number;
  color?: string;
  style?: StyleProp<ViewStyle>;
}) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" style={style} aria-hidden>
      <Path d="M20 14.6A8.6 8.6 0 1 1 9.4 4a7 7 0 0 0 10.6 10.6Z" fill={color} />
    </Svg>
  );
}

export const HapticsIcon = drawing(
  'M9 4h6a1 1 0 0 1 1 1v14a1 1 0 0 1-1 1H9a1 1 0 0 1-1-1V5a1 1 0 0 1 1-1M4 9v6M20 9v6',
);
export const SeparateIcon = drawing('M4 5h16v5H4zM4 14h16v5H4z');
export const TapIcon = drawing(
  'M10 11V5.5a1.5 1.5 0 0 1 3 0V11l4.5 1.2a2 2 0 0 1 1.4 2.3L18 20h-7l-4-5.5 1.5-1 1.5 1.5z',
);
export const CarriedIcon = drawing('M4 12h12M12 7l5 5-5 5M20 5v14');
export const ShortNamesIcon = drawing('M4 7h9M4 12h5M4 17h7M17 7v10M14.5 14.5 17 17l2.5-2.5');
export const HideIcon = drawing(
  'M4 4l16 16M9.5 5.6A9 9 0 0 1 21 12a14 14 0 0 1-2.3 3M6.5 7.5A14 14 0 0 0 3 12a9.5 9.5 0 0 0 12 5.8',
);
export const ReportIcon = drawing('M4 19V9M10 19V5M16 19v-7M21 19H3');
export const LinkDeviceIcon = drawing('M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h2v2M20 14v6h-6v-2');
export const GroupIcon = drawing('M5 8h14M5 12h14M5 16h8M3 4h18v16H3z');
