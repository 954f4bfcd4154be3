// The height of the list's window, as the count of overdue rows out of view takes it. It stays what it was before a
// composer session while the keyboard takes its part.

export const OVERDUE_BAND_HOLD_MAX_MS = 1000;

/** How much the list may still lack of its old height and count as back. */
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
