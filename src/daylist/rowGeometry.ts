import { EDGE_SLACK } from '../ui/uiConstants';

// A page is a header band, then one slot for each row. Offsets and heights are layout points.

export interface PageGeometry {
  rowHeight: number;
  headerOffset: number;
  /** The scroll offset. */
  offset: number;
  /** The height of the scroll view. */
  viewport: number;
  /** How much of the scroll view's bottom is covered by other controls. */
  bottomInset: number;
}

export interface PageRow extends PageGeometry {
  index: number;
}

export interface RowOnPage {
  top: number;
  bandTop: number;
  bandBottom: number;
}

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The scroll offset that brings a row fully into view, or null when the row already is. */
export function revealOffsetFor(row: PageRow): number | null {
  'worklet';
  const { index, rowHeight, headerOffset, offset, viewport, bottomInset } = row;
  if (index < 0 || viewport <= 0) return null;

  const top = headerOffset + index * rowHeight;
  const bottom = top + rowHeight;
  if (top < offset + headerOffset - EDGE_SLACK) return top - headerOffset;
  if (bottom > offset + viewport - bottomInset + EDGE_SLACK) return bottom - (viewport - bottomInset);
  return null;
}

/** Where a row and the uncovered part of the page lie, measured from the top of the scroll view. */
export function rowOnPage(row: PageRow): RowOnPage | null {
  'worklet';
  const { index, rowHeight, headerOffset, offset, viewport, bottomInset } = row;
  if (index < 0 || viewport <= 0) return null;
  return {
    top: headerOffset + index * rowHeight - offset,
    bandTop: headerOffset,
    bandBottom: viewport - bottomInset,
  };
}

/** The present place of a thumbnail that was measured when it was tapped. Null once it has moved out of view. */
export function rowThumbRect(thumb: {
  tapRect: Rect | null | undefined;
  tapRowTop: number | null | undefined;
  row: RowOnPage | null | undefined;
  thumbTopInRow: number;
}): Rect | null {
  const { tapRect, tapRowTop, row, thumbTopInRow } = thumb;
  if (!tapRect || !row || typeof tapRowTop !== 'number') return null;
  const top = row.top + thumbTopInRow;
  if (top < row.bandTop - EDGE_SLACK || top + tapRect.height > row.bandBottom + EDGE_SLACK) return null;
  return { ...tapRect, y: tapRect.y + row.top - tapRowTop };
}

/** The scroll offset that brings a row into view: to the top for a `viewPosition` of 0, to the bottom for 1. */
export function scrollOffsetForIndex(
  row: Omit<PageRow, 'offset' | 'bottomInset'> & { viewPosition?: number },
): number | null {
  'worklet';
  const { index, rowHeight, headerOffset, viewport, viewPosition = 0 } = row;
  if (index < 0 || viewport <= 0) return null;
  return Math.max(0, headerOffset + index * rowHeight - viewPosition * (viewport - rowHeight));
}
