/** After this time, a press on the new-rows hint no longer highlights a row. */
const NEW_HINT_PRESS_WINDOW_MS = 2000;

interface HintPress {
  /** The day that the pressed hint leads to; null if it leads to the notes view, which shows the notes of all days. */
  day: string | null;
  at: number;
}

// One variable for all pages: the user presses the hint on one page, and the page that it leads to reads this.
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
