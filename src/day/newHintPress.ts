/** An older press is used up, but lights no row any more. */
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

/** Whether the view was reached through a hint just now. A press is taken by the view that it led to, once. */
export function takeHintPress(view: { day: string; notes: boolean }): boolean {
  if (!pending || (pending.day === null ? !view.notes : view.notes || pending.day !== view.day)) return false;
  const isFresh = Date.now() - pending.at <= NEW_HINT_PRESS_WINDOW_MS;
  pending = null;
  return isFresh;
}
