/** A press on the new-rows hint that is older than this no longer highlights a row. */
const NEW_HINT_PRESS_WINDOW_MS = 2000;

interface HintPress {
  /** The hint's day; null for new notes, which the notes view shows across the days. */
  day: string | null;
  at: number;
}

// One for all pages: the press happens on one page and leads to another.
let pending: HintPress | null = null;

export function noteHintPress(day: string | null): void {
  pending = { day, at: Date.now() };
}

/** Whether a press on the new-rows hint has just led to this view. Each press counts once. */
export function takeHintPress(view: { day: string; notes: boolean }): boolean {
  if (!pending || (pending.day === null ? !view.notes : view.notes || pending.day !== view.day)) return false;
  const isFresh = Date.now() - pending.at <= NEW_HINT_PRESS_WINDOW_MS;
  pending = null;
  return isFresh;
}
