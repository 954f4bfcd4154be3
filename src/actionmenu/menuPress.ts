import { ReduceMotion } from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import { SPRING_SNAPPY } from '../ui/motion';

// The press animation that all buttons of the action sheet share. The press value is 0 at rest and 1 when fully
// pressed; on release its spring swings a little below 0.

export const MENU_PRESS_SCALE = 0.96;
export const MENU_SMALL_PRESS_SCALE = 0.9;
export const TILE_PRESS_SCALE = 0.94;
export const TILE_GLYPH_PRESS_SCALE = 0.9;
/** The opacity that a button's face loses while it is fully pressed. */
export const MENU_PRESS_DIM = 0.45;
const TILE_PRESSED_LIFT = 0.3;
/** The press value at which a tile's fill is as faint as it gets. */
const WASH_FULL_AT = 0.5;

const PRESS_FADE_MS = 150;
/** Replaces the springs for users who want reduced motion, so it must run in spite of that setting. */
export const PRESS_FADE = { duration: PRESS_FADE_MS, reduceMotion: ReduceMotion.Never };
export const PRESS_IN = { ...SPRING_SNAPPY, overshootClamping: true };
export const PRESS_OUT = SPRING_SNAPPY;

export function pressScaleFor(press: number, pressedScale: number, reduceMotion: boolean): number {
  'worklet';
  return reduceMotion ? 1 : 1 - (1 - pressedScale) * press;
}

export function pressDimFor(press: number, dim: number): number {
  'worklet';
  return 1 - dim * clamp(press, 0, 1);
}

/** The opacity of a tile's fill. */
export function tileLiftFor(press: number): number {
  'worklet';
  return 1 - (1 - TILE_PRESSED_LIFT) * clamp(press / WASH_FULL_AT, 0, 1);
}
