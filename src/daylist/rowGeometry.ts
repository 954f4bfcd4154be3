import { EDGE_SLACK } from '../ui/uiConstants';

// A page is a header band, then one slot for each row. Offsets and heights are layout points.

export interface PageGeometry {
  rowHeight: number;
  headerOffset: number;
  /** The scroll offset. */
  offset: number;
  /** The height of the list's window. */
  viewport: number;
  /** The height of the chrome that covers its bottom. */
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

/** The scroll offset that brings a row into the visible band, or null when it already lies in it. */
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

/** Where a row and the visible band stand in the list's own window. */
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

/** Where a thumbnail that was measured at a tap stands now; null once it has left the visible band. */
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

/** The offset that shows a row at a share of the window's height: 0 at its top, 1 at its bottom. */
export function scrollOffsetForIndex(
  row: Omit<PageRow, 'offset' | 'bottomInset'> & { viewPosition?: number },
): number | null {
  'worklet';
  const { index, rowHeight, headerOffset, viewport, viewPosition = 0 } = row;
  if (index < 0 || viewport <= 0) return null;
  return Math.max(0, headerOffset + index * rowHeight - viewPosition * (viewport - rowHeight));
}
