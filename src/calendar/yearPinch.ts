import { rubberBand, rubberBandSlope } from '../lib/rubberBand';

// The maths of a pinch between month and year. `ratio` is the width of the month's tile divided by the calendar's.

const PINCH_PROJECTION_S = 0.2;
const PINCH_FLICK_PT_PER_S = 800;
const PINCH_BAND = 0.1;
export const PINCH_RETARGET_FROM = 0.99;
const PINCH_CROSS_HYSTERESIS = 0.05;

/**
 * Turns the scale of a pinch into the year view's progress. At that progress the month is as wide as the fingers have
 * made it.
 */
export function pinchProgress(startProgress: number, scale: number, ratio: number): number {
  'worklet';
  return scale * startProgress + (1 - scale) / (1 - ratio);
}

export function pinchVelocity(startProgress: number, scaleVelocity: number, ratio: number): number {
  'worklet';
  return scaleVelocity * (startProgress - 1 / (1 - ratio));
}

export function pinchScrub(raw: number): { progress: number; stretch: number } {
  'worklet';
  if (raw > 1) return { progress: 1 + rubberBand(raw - 1, PINCH_BAND), stretch: 0 };
  if (raw < 0) return { progress: 0, stretch: rubberBand(-raw, PINCH_BAND) };
  return { progress: raw, stretch: 0 };
}

export function pinchReleaseVelocity(raw: number, velocity: number): number {
  'worklet';
  if (raw > 1) return velocity * rubberBandSlope(raw - 1, PINCH_BAND);
  return raw < 0 ? velocity * rubberBandSlope(-raw, PINCH_BAND) : velocity;
}

export function calendarStretchScale(stretch: number, ratio: number, reduceMotion: boolean): number {
  'worklet';
  return reduceMotion || stretch <= 0 ? 1 : 1 + (1 - ratio) * stretch;
}

/** Where a released pinch goes: 1 opens the year view, 0 closes it. */
export function pinchTarget(progress: number, velocity: number, travelPt: number): number {
  'worklet';
  if (Math.abs(velocity) * travelPt >= PINCH_FLICK_PT_PER_S) return velocity > 0 ? 1 : 0;
  return progress + velocity * PINCH_PROJECTION_S >= 0.5 ? 1 : 0;
}

/**
 * `fire` is true at the moment when a pinch gets past half-way to the other view. It can be true again once the pinch
 * has gone back.
 */
export function thresholdCrossing(
  crossed: boolean,
  startSide: number,
  progress: number,
): { crossed: boolean; fire: boolean } {
  'worklet';
  const high = progress >= 0.5 + PINCH_CROSS_HYSTERESIS;
  const low = progress <= 0.5 - PINCH_CROSS_HYSTERESIS;
  const away = startSide === 1 ? low : high;
  const back = startSide === 1 ? high : low;
  if (!crossed && away) return { crossed: true, fire: true };
  if (crossed && back) return { crossed: false, fire: false };
  return { crossed, fire: false };
}

/** The latest samples of a pinch: time in milliseconds, and scale. */
export type ScaleTrail = ReadonlyArray<readonly [at: number, scale: number]>;

const TRAIL_MS = 80;
/** Fingers that have not moved for this long are at rest, and the pinch has no speed. */
const RESTING_MS = 100;

export function followScale(trail: ScaleTrail, at: number, scale: number): ScaleTrail {
  'worklet';
  return [...trail.filter(([then]) => at - then <= TRAIL_MS), [at, scale]];
}

/** Scale per second at the moment when the fingers let go. */
export function scaleVelocity(trail: ScaleTrail, now: number): number {
  'worklet';
  if (trail.length < 2) return 0;
  const [start, from] = trail[0];
  const [end, to] = trail[trail.length - 1];
  return now - end > RESTING_MS || end <= start ? 0 : ((to - from) * 1000) / (end - start);
}
