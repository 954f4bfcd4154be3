import { StyleSheet, useWindowDimensions } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { useTheme } from '../ui/useTheme';

const DIM = 'rgba(0, 0, 0, 0.55)';
const SIDE = 260;
const RADIUS = 28;
/** How far the clear square for the QR code lies above the screen's middle, to leave room for the hint and a button. */
const LIFT = 90;
const MARK_LENGTH = 34;
const MARK_WIDTH = 3;

/** The SVG path of the clear square with round corners, clockwise from its top left corner. */
const windowAt = (x: number, y: number) => {
  const straight = SIDE - 2 * RADIUS;
  const turn = (dx: number, dy: number) => `a${RADIUS} ${RADIUS} 0 0 1 ${dx} ${dy}`;
  return [
    `M${x + RADIUS} ${y}`,
    `h${straight}${turn(RADIUS, RADIUS)}`,
    `v${straight}${turn(-RADIUS, RADIUS)}`,
    `h${-straight}${turn(-RADIUS, -RADIUS)}`,
    `v${-straight}${turn(RADIUS, -RADIUS)}z`,
  ].join('');
};

/** The SVG path of the white mark in a corner of the square. `right` and `down` are 1 or −1 and point inwards. */
function cornerAt(cornerX: number, cornerY: number, right: number, down: number): string {
  const inset = MARK_WIDTH / 2;
  const [x, y] = [cornerX + inset * right, cornerY + inset * down];
  const radius = RADIUS - inset;
  const end = MARK_LENGTH - inset;
  const sweep = right * down > 0 ? 1 : 0;
  return `M${x} ${y + end * down}V${y + radius * down}A${radius} ${radius} 0 0 ${sweep} ${x + radius * right} ${y}H${x + end * right}`;
}

/** Shows where to hold the code. This is only a guide: codes are read anywhere in the camera's picture. */
export function ScannerFrame() {
  const { colors } = useTheme();
  const { width, height } = useWindowDimensions();
  const x = (width - SIDE) / 2;
  const y = (height - SIDE) / 2 - LIFT;
  const marks = [
    cornerAt(x, y, 1, 1),
    cornerAt(x + SIDE, y, -1, 1),
    cornerAt(x, y + SIDE, 1, -1),
    cornerAt(x + SIDE, y + SIDE, -1, -1),
  ];
  return (
    <Svg width={width} height={height} style={styles.frame} aria-hidden>
      <Path d={`M0 0h${width}v${height}h${-width}z${windowAt(x, y)}`} fill={DIM} fillRule="evenodd" />
      <Path d={marks.join('')} fill="none" stroke={colors.mediaInk} strokeWidth={MARK_WIDTH} />
    </Svg>
  );
}

const styles = StyleSheet.create({
  frame: { position: 'absolute', top: 0, left: 0, pointerEvents: 'none' },
});
