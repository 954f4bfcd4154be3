// An overdue row counts as out of view if it lies outside the list's height. During a writing session the height from
// before the session is used, so that rows behind the keyboard do not count as out of view.

export const OVERDUE_BAND_HOLD_MAX_MS = 1000;

/** After a writing session, the list counts as back at its old height when it is at most this many points lower. */
const BACK_SLACK = 0.5;

/** The list height for the overdue hint: `held`, from before the writing session, or the current one if `held` is 0. */
export function overdueBandHeight(held: number, live: number): number {
  'worklet';
  return held > 0 ? held : live;
}

export function overdueBandHold(held: number, live: number, sessionLive: boolean): number {
  'worklet';
  if (sessionLive) return held > 0 ? held : live;
  return held > 0 && live < held - BACK_SLACK ? held : 0;
}
