// The list height by which overdue rows count as out of view. During a composer session it keeps its earlier value, so
// that rows behind the keyboard do not count as hidden.

export const OVERDUE_BAND_HOLD_MAX_MS = 1000;

/** The list counts as restored once its height is within this many points of the old one. */
const BACK_SLACK = 0.5;

/** `held` is 0 when no height is held. */
export function overdueBandHeight(held: number, live: number): number {
  'worklet';
  return held > 0 ? held : live;
}

export function overdueBandHold(held: number, live: number, sessionLive: boolean): number {
  'worklet';
  if (sessionLive) return held > 0 ? held : live;
  return held > 0 && live < held - BACK_SLACK ? held : 0;
}
