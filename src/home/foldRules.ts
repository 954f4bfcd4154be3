// How the calendar folds under a finger. A fold of 0 is the month grid, 1 the week row.

/**
 * While a finger folds or opens the calendar, a haptic tick comes only this far past half-way. Otherwise a finger held
 * near half-way would cause many ticks.
 */
const CROSS_HAPTIC_HYSTERESIS = 0.08;
export const OVERDRAG_HAPTIC_THRESHOLD = 1.15;
const FLICK_VELOCITY = 500;
const GIVE_BELOW_GRID = 0.15;
const GIVE_BEYOND_ROW = 0.02;

export function foldUnderFinger(raw: number): number {
  'worklet';
  if (raw < 0) return -Math.sqrt(-raw * GIVE_BELOW_GRID);
  return raw > 1 ? 1 + Math.sqrt((raw - 1) * GIVE_BEYOND_ROW) : raw;
}

/**
 * The end that the calendar is nearer to, with hysteresis: 0 the month, 1 the week. Each change gives a haptic tick.
 */
export function foldSideCrossed(fold: number, side: number): number {
  'worklet';
  if (side === 0 && fold >= 0.5 + CROSS_HAPTIC_HYSTERESIS) return 1;
  return side === 1 && fold <= 0.5 - CROSS_HAPTIC_HYSTERESIS ? 0 : side;
}

/** The fold that a released calendar springs to; exactly half-way opens the grid. */
export function releasedFold(fold: number, velocityY: number): 0 | 1 {
  'worklet';
  if (Math.abs(velocityY) > FLICK_VELOCITY) return velocityY < 0 ? 1 : 0;
  return fold > 0.5 ? 1 : 0;
}
