import {
  BOOKMARK_LABEL_SLOP_X,
  BOOKMARK_LABEL_SLOP_Y,
  isCheckboxHit,
  ROW_CONTENT_INSET,
} from '../../daylist/rowHitTest';

// What a touch on the list hits. Lengths are points: x from the page's left edge, y from the top of the first row.

interface HitRow {
  id: string;
  _kind?: string;
}

interface LabelSize {
  width: number;
  height?: number;
}

interface RowTouch<Row extends HitRow> {
  row: Row;
  index: number;
  region: 'checkbox' | 'label' | 'surface';
}

interface RowTouchQuery<Row extends HitRow> {
  x: number;
  y: number;
  rows: Row[] | null | undefined;
  rowHeight: number;
  checkboxSize: number;
  /** By row id, how far a moving row is from its slot, in points. */
  offsets?: ReadonlyMap<string, number>;
  /** Ids of rows that are folding away. They take no touches. */
  folding?: ReadonlySet<string>;
  labelSizeOf?: (id: string) => LabelSize | null | undefined;
}

/** Whether a point in a bookmark's row is on the bookmark's label. `label` is the label's size as last measured. */
function isBookmarkLabelHit(
  x: number,
  yInRow: number,
  rowHeight: number,
  label: LabelSize | null | undefined,
): boolean {
  if (!label || !(label.width > 0)) return false;
  return (
    x >= ROW_CONTENT_INSET - BOOKMARK_LABEL_SLOP_X &&
    x <= ROW_CONTENT_INSET + label.width + BOOKMARK_LABEL_SLOP_X &&
    Math.abs(yInRow - rowHeight / 2) <= (label.height ?? 0) / 2 + BOOKMARK_LABEL_SLOP_Y
  );
}

/** The slot under a point of the list; −1 where no row is. */
export function rowSlotAt(y: number, rowHeight: number, count: number): number {
  'worklet';
  if (!(y >= 0) || !(rowHeight > 0)) return -1;
  const slot = Math.floor(y / rowHeight);
  return slot < count ? slot : -1;
}

function regionAt<Row extends HitRow>(query: RowTouchQuery<Row>, row: Row, yInRow: number): RowTouch<Row>['region'] {
  const { x, rowHeight, checkboxSize, labelSizeOf } = query;
  if (row._kind === 'task' && isCheckboxHit(x, yInRow, rowHeight, checkboxSize)) return 'checkbox';
  if (row._kind === 'bookmark' && isBookmarkLabelHit(x, yInRow, rowHeight, labelSizeOf?.(row.id))) return 'label';
  return 'surface';
}

/** The row that a touch hits, and which part of it. */
export function resolveRowTouch<Row extends HitRow>(query: RowTouchQuery<Row>): RowTouch<Row> | null {
  const { y, rows, rowHeight, offsets, folding } = query;
  if (!rows?.length || !(y >= 0)) return null;

  if (!folding?.size && !offsets?.size) {
    const index = rowSlotAt(y, rowHeight, rows.length);
    const row = rows[index];
    return row ? { row, index, region: regionAt(query, row, y - index * rowHeight) } : null;
  }
  for (const [index, row] of rows.entries()) {
    if (folding?.has(row.id)) continue;
    const top = index * rowHeight + (offsets?.get(row.id) ?? 0);
    if (top <= y && y < top + rowHeight) return { row, index, region: regionAt(query, row, y - top) };
  }
  return null;
}

/** The rows in the order that a drag has given them. Unchanged if `positions` does not give each row its own slot. */
export function rowsInSlotOrder<Row extends HitRow>(
  rows: Row[],
  positions: Record<string, number> | null | undefined,
): Row[] {
  if (!rows || !positions) return rows;
  const placed = new Map<number, Row>();
  for (const row of rows) {
    const slot = positions[row.id] ?? -1;
    if (!Number.isInteger(slot) || slot < 0 || slot >= rows.length || placed.has(slot)) return rows;
    placed.set(slot, row);
  }
  return rows.map((_, slot) => placed.get(slot) as Row);
}
