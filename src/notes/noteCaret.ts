/** Least distance between the caret and the format bar below it. */
const ROOM_BELOW = 12;
/** Height kept free for the header, without the safe area. */
export const ROOM_ABOVE = 72;
const CARET_HEIGHT = 24;

export interface CaretPlace {
  bodyTop: number;
  caretY: number;
  caretHeight: number;
  scrollOffset: number;
  viewHeight: number;
  keyboardHeight: number;
  barHeight: number;
  topInset: number;
}

/** The scroll offset that clears the caret of header, keyboard and format bar; null when no scrolling is needed. */
export function caretScrollTarget(place: CaretPlace): number | null {
  const { scrollOffset, keyboardHeight } = place;
  if (keyboardHeight <= 0) return null;
  const top = place.bodyTop + place.caretY;
  const bottom = top + (place.caretHeight || CARET_HEIGHT);
  const visibleBottom = scrollOffset + place.viewHeight - keyboardHeight - place.barHeight - ROOM_BELOW;
  const visibleTop = scrollOffset + ROOM_ABOVE + place.topInset;
  if (bottom > visibleBottom) return Math.max(scrollOffset + bottom - visibleBottom, 0);
  return top < visibleTop ? Math.max(scrollOffset - (visibleTop - top), 0) : null;
}
