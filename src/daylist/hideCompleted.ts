import { type PageGeometry, revealOffsetFor } from './rowGeometry';

// From today on a page can keep its completed rows behind one marker row, which counts them and opens them.

export const COMPLETED_TOGGLE_ID = 'completed-toggle';
export const COMPLETED_TOGGLE_KIND = 'completedToggle';

export interface CompletedToggleRow {
  id: typeof COMPLETED_TOGGLE_ID;
  _kind: typeof COMPLETED_TOGGLE_KIND;
  completed: false;
  pinned: false;
  count: number;
  revealed: boolean;
  /** Whether the page's day is today. */
  today: boolean;
}

interface Row {
  id: string;
  completed?: boolean;
  _kind?: string;
}

type Ids = ReadonlySet<string>;

export function isCompletedToggle(row: { _kind?: string } | null | undefined): row is CompletedToggleRow {
  return row?._kind === COMPLETED_TOGGLE_KIND;
}

/** Gives back the very same list when there is nothing to hide. Rows that are still leaving stay. */
export function applyHideCompleted<R extends Row>(
  rows: R[],
  { revealed, leavingIds }: { revealed: boolean; leavingIds: Ids },
): { rows: R[]; completedCount: number } {
  if (revealed) return { rows, completedCount: rows.filter((row) => row.completed || leavingIds.has(row.id)).length };
  const shown = rows.filter((row) => !row.completed || leavingIds.has(row.id));
  const completedCount = rows.length - shown.length;
  return { rows: completedCount ? shown : rows, completedCount };
}

/**
 * The row that the toggle stands above; null for the end of the list. A held toggle moves only for an open row that has
 * come below it since.
 */
export function completedToggleAnchor(
  rows: readonly Row[],
  { revealed, heldAnchor, heldIds }: { revealed: boolean; heldAnchor?: string | null; heldIds?: Ids },
): string | null {
  if (!revealed || heldAnchor === null) return null;
  const held = rows.findIndex(({ id }) => id === heldAnchor);
  const isNew = ({ id, completed }: Row) => !completed && !!heldIds && !heldIds.has(id);
  if (held >= 0 && !rows.slice(held).some(isNew)) return rows[held].id;
  const lastOpen = rows.findLastIndex((row) => !row.completed);
  return rows[lastOpen + 1]?.id ?? null;
}

export function withCompletedToggle<R extends Row, T extends Row>(
  rows: readonly R[],
  toggle: T,
  anchor: string | null,
): Array<R | T> {
  const index = anchor === null ? -1 : rows.findIndex(({ id }) => id === anchor);
  const at = index < 0 ? rows.length : index;
  return [...rows.slice(0, at), toggle, ...rows.slice(at)];
}

/** Puts ids that come back where the home order has them: after their nearest neighbour there that may be relied on. */
export function placeReturned(
  ids: readonly string[],
  returningIds: Ids,
  homeOrder: readonly string[],
  isAnchor: (id: string) => boolean,
): string[] {
  if (!returningIds.size) return [...ids];
  const given = new Set(ids);
  const home = new Set(homeOrder);
  const placed = new Set<string>();
  const result = ids.filter((id) => !returningIds.has(id) || !home.has(id));
  homeOrder.forEach((id, index) => {
    if (!returningIds.has(id) || !given.has(id) || placed.has(id)) return;
    const above = homeOrder
      .slice(0, index)
      .findLast((other) => (returningIds.has(other) ? placed.has(other) : isAnchor(other)) && result.includes(other));
    result.splice(above === undefined ? 0 : result.indexOf(above) + 1, 0, id);
    placed.add(id);
  });
  return result;
}

function underToggle(ids: string[], toggleId: string, completedReturners: Ids): string[] {
  const toggleAt = ids.indexOf(toggleId);
  const above = ids.slice(0, Math.max(0, toggleAt)).filter((id) => completedReturners.has(id));
  if (!above.length) return ids;
  const rest = ids.filter((id) => !above.includes(id));
  return rest.toSpliced(rest.indexOf(toggleId) + 1, 0, ...above);
}

export interface Landing {
  foldingIds: Ids;
  returningIds: Ids;
  /** Returning rows that still hold before they move. */
  waitingIds: Ids;
  /** Where a fresh sort puts the day's rows. */
  homeOrder: readonly string[];
}

/** The ids of the rows once every returning row has landed and every folding one has gone. */
export function landedOrder(rows: readonly Row[], landing: Landing): string[] {
  const { foldingIds, returningIds, waitingIds, homeOrder } = landing;
  const staying = rows.filter(({ id }) => !foldingIds.has(id));
  const toggleId = staying.find(isCompletedToggle)?.id;
  const hasRowsBelow = staying.some((row) => !isCompletedToggle(row) && (row.completed || waitingIds.has(row.id)));
  const ids = staying.map(({ id }) => id).filter((id) => hasRowsBelow || id !== toggleId);
  const landed = placeReturned(ids, returningIds, homeOrder, (id) => id !== toggleId && !waitingIds.has(id));
  if (!toggleId) return landed;
  const completedReturners = staying.filter(({ id, completed }) => completed && returningIds.has(id));
  return underToggle(landed, toggleId, new Set(completedReturners.map(({ id }) => id)));
}

const NO_IDS: Ids = new Set();

/** @offered How far each row below folding ones moves up; rows that do not move are left out. */
export function collapseOffsets(
  rows: readonly Row[],
  foldingIds: Ids,
  rowHeight: number,
  inPlaceIds: Ids = NO_IDS,
): Map<string, number> {
  const offsets = new Map<string, number>();
  let folded = 0;
  for (const { id } of foldingIds.size ? rows : []) {
    if (folded && !inPlaceIds.has(id)) offsets.set(id, -folded * rowHeight);
    if (foldingIds.has(id)) folded++;
  }
  return offsets;
}

/** @offered How far each row moves to its place in the landed order; rows that do not move are left out. */
export function landingOffsets(
  rows: readonly Row[],
  landedIds: readonly string[],
  { foldingIds, inPlaceIds, rowHeight }: { foldingIds: Ids; inPlaceIds: Ids; rowHeight: number },
): Map<string, number> {
  const landedAt = new Map(landedIds.map((id, index) => [id, index]));
  const offsets = new Map<string, number>();
  let folded = 0;
  rows.forEach(({ id }, index) => {
    const slots = foldingIds.has(id) ? -folded : (landedAt.get(id) ?? index) - index;
    if (slots && !inPlaceIds.has(id)) offsets.set(id, slots * rowHeight);
    if (foldingIds.has(id)) folded++;
  });
  return offsets;
}

/** @offered Where the page has to scroll when rows go and leave it beyond its new end; null when it can stay. */
export function collapseScrollTarget(list: {
  offset: number;
  contentHeight: number;
  viewport: number;
  removedHeight: number;
}): number | null {
  'worklet';
  const { offset, contentHeight, viewport, removedHeight } = list;
  if (!(viewport > 0) || !(removedHeight > 0)) return null;
  const end = Math.max(0, contentHeight - removedHeight - viewport);
  return offset > end ? end : null;
}

/** Scrolls down to the last revealed row, but never so far that the toggle leaves the top. Null when it can stay. */
export function expandScrollTarget(page: PageGeometry & { toggleSlot: number; lastSlot: number }): number | null {
  const { toggleSlot, lastSlot, rowHeight, offset } = page;
  if (toggleSlot < 0 || lastSlot <= toggleSlot) return null;
  const reveal = revealOffsetFor({ ...page, index: lastSlot });
  if (reveal === null) return null;
  const target = Math.min(reveal, toggleSlot * rowHeight);
  return target > offset ? target : null;
}
