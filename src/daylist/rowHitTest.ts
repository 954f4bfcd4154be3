// What a touch on a day list hits. Lengths are points: x from the page's left edge, y from the top of the first row.

/** The distance from each page edge to a task's rounded surface. */
export const ROW_SURFACE_MARGIN = 10;
/** The distance from the page edge to a row's content, without the row's border. */
export const ROW_CONTENT_INSET = 20;
export const ROW_BORDER_WIDTH = 1;
const CHECKBOX_HIT_SLOP = 9;
export const DRAG_HANDLE_SIZE = 44;
export const DRAG_HANDLE_EDGE_INSET = 9;
/** The width of the strip along the page's right edge in which a drag can begin. */
export const DRAG_HANDLE_STRIP_WIDTH = DRAG_HANDLE_SIZE + DRAG_HANDLE_EDGE_INSET;
export const BOOKMARK_LABEL_SLOP_X = 8;
export const BOOKMARK_LABEL_SLOP_Y = 12;

export function isCheckboxHit(x: number, yInRow: number, rowHeight: number, checkboxSize: number): boolean {
  const left = ROW_CONTENT_INSET + ROW_BORDER_WIDTH;
  return (
    x >= left - CHECKBOX_HIT_SLOP &&
    x <= left + checkboxSize + CHECKBOX_HIT_SLOP &&
    Math.abs(yInRow - rowHeight / 2) <= checkboxSize / 2 + CHECKBOX_HIT_SLOP
  );
}
