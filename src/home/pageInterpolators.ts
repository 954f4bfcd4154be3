import { Extrapolation, interpolate, type SharedValue } from 'react-native-reanimated';
import { device } from '../platform/device';

/** What a page's style is computed from. `focusAnim` is the page's distance from the pager's position, in pages. */
export interface PagePlace {
  focusAnim: SharedValue<number>;
  pageAnim: SharedValue<number>;
  pageWidth: SharedValue<number>;
  pageHeight: SharedValue<number>;
  index: number;
  pageBuffer: number;
}

export interface PageStyle {
  transform: any[];
  opacity?: number;
}

export type PageInterpolator = (place: PagePlace) => PageStyle;

const { EXTEND, CLAMP } = Extrapolation;

function pageInterpolatorSlide({ focusAnim, pageWidth }: PagePlace): PageStyle {
  'worklet';
  return { transform: [{ translateX: focusAnim.get() * pageWidth.get() }, { translateY: 0 }] };
}

export const defaultPageInterpolator = pageInterpolatorSlide;

const CUBE_ANGLE = Math.atan(2);

/** Android renders the depth of a rotated face differently, so the cube needs another ratio there. */
const cubeRatio = () => (device().platform === 'android' ? 1.23 : 2);

function pageInterpolatorCube({ focusAnim, pageWidth }: PagePlace): PageStyle {
  'worklet';
  const size = pageWidth.get();
  const side = size / cubeRatio();
  const turn = -focusAnim.get();
  const edge = side / Math.cos(CUBE_ANGLE / 2) - side;
  const across = (from: number) => interpolate(turn, [-1, 1], [from, -from], CLAMP);
  return {
    transform: [
      { perspective: size },
      { translateX: across(side) },
      { rotateY: `${across(CUBE_ANGLE)}rad` },
      { translateX: across(size / 2) },
      { translateX: -across(edge) },
    ],
    opacity: interpolate(turn, [-2, -1, 0, 1, 2], [0, 0.9, 1, 0.9, 0], EXTEND),
  };
}

function pageInterpolatorStack({ focusAnim, pageWidth, pageBuffer: b }: PagePlace): PageStyle {
  'worklet';
  const focus = focusAnim.get();
  const ends = [-b, -b + 1, 0, b - 1, b];
  return {
    transform: [
      { translateX: interpolate(focus, [-1, 0, 1], [-1.3 * pageWidth.get(), 0, -10], EXTEND) },
      { translateY: interpolate(focus, [-0.5, 0, 1], [10, 0, -10], EXTEND) },
      { scale: interpolate(focus, ends, [0.1, 0.9, 0.9, 0.9, 0.1], EXTEND) },
    ],
    opacity: interpolate(focus, ends, [0, 1, 1, 1, 1], EXTEND),
  };
}

function pageInterpolatorTurnIn({ focusAnim, pageWidth }: PagePlace): PageStyle {
  'worklet';
  const focus = focusAnim.get();
  const shift = 0.4 * pageWidth.get();
  return {
    transform: [
      { perspective: 1000 },
      { translateX: interpolate(focus, [-1, 0, 1], [-shift, 0, shift], EXTEND) },
      { translateY: 0 },
      { rotateY: `${interpolate(focus, [-1, 1], [75, -75], CLAMP)}deg` },
      { rotateX: '0deg' },
      { scale: interpolate(focus, [-1, 0, 1], [0.4, 0.5, 0.4], EXTEND) },
    ],
  };
}

export const PAGE_PRESETS = {
  slide: pageInterpolatorSlide,
  cube: pageInterpolatorCube,
  stack: pageInterpolatorStack,
  'turn-in': pageInterpolatorTurnIn,
};
