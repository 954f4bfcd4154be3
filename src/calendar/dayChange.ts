/** What the calendar's header has to show when one day follows another. */
export function dayChangeKind(
  previous: string | null | undefined,
  next: string | null | undefined,
): { kind: 'none' | 'day' | 'month'; dir: 1 | -1 } {
  if (!previous || !next || previous === next) return { kind: 'none', dir: 1 };
  return { kind: previous.slice(0, 7) === next.slice(0, 7) ? 'day' : 'month', dir: next > previous ? 1 : -1 };
}

/** Until the new day's number has landed. */
const DAY_NUMBER_LANDED_MS = 593;
const REDUCED_LANDED_MS = 150;
const MILESTONE_HOLD_MS = 120;

/** The daily card waits this long after a change of the day, so that it follows the landed number. */
export const dayChangeCardHoldMs = (reduceMotion: boolean): number =>
  (reduceMotion ? REDUCED_LANDED_MS : DAY_NUMBER_LANDED_MS) + MILESTONE_HOLD_MS;
