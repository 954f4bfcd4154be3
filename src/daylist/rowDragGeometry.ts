import type { RowFragment } from './dayListModel';
import { AUTO_SCROLL_MIN_DEPTH, AUTO_SCROLL_MS, AUTO_SCROLL_PUSH, AUTO_SCROLL_ZONE_ROWS } from './rowMetrics';

// Where a dragged row may go and when the list scrolls under it. Lengths are points; `rowTop` and `scrollY` are measured
// from the top of the scrolled content.

export const SCROLL_NONE = 0;
export const SCROLL_UP = -1;
const SCROLL_DOWN = 1;

export interface VisibleBand {
  scrollY: number;
  viewport: number;
  /** How much of the viewport's bottom is covered by other controls. */
  bottomInset: number;
}

export interface ScrollIntent {
  dir: -1 | 0 | 1;
  /** How far the row has entered the scroll zone at an edge, 0 to 1, rounded to tenths. */
  depth: number;
}

/** By how much the scroll zones at the edges are narrowed, because the row was lifted inside or close to them. */
export interface ZoneSetback {
  up: number;
  down: number;
}

interface LiftedRow {
  top: number;
  rowHeight: number;
  /** How much of the viewport's top is covered by other controls. */
  bandTop: number;
  viewport: number;
  bottomInset: number;
}

/** Where in the viewport a lifted row is drawn. It never lies under the controls at the top and the bottom. */
export function liftedRowTop({ top, rowHeight, bandTop, viewport, bottomInset }: LiftedRow): number {
  'worklet';
  const lowest = Math.max(bandTop, viewport - bottomInset - rowHeight);
  return Math.min(Math.max(top, bandTop), lowest);
}

/** The slots on screen, and one more above them. `last` may lie beyond the last row of the list. */
export function visibleSlots(scrollY: number, rowHeight: number, bandTop: number, viewport: number) {
  'worklet';
  const top = scrollY - bandTop;
  return { first: Math.max(0, Math.floor(top / rowHeight) - 1), last: Math.ceil((top + viewport) / rowHeight) };
}

/** The slot nearest to a row whose top is at `y`, measured from the top of the first slot. */
export function slotNear(y: number, rowHeight: number, { first, last }: { first: number; last: number }): number {
  'worklet';
  return Math.min(Math.max(Math.round(y / rowHeight), first), last);
}

interface DragTarget {
  /** The row's top, measured from the top of the first slot. */
  visualY: number;
  rowHeight: number;
  /** The slot from which the row was lifted. */
  anchor: number;
  pinned: boolean;
  pinnedCount: number;
  /** The number of rows above the completed ones, pinned rows included. */
  incompleteCount: number;
  itemCount: number;
  /** The index of a row past which no row may be dragged; −1 when there is none. */
  fixedSlot?: number;
}

/** The slot that a dragged row aims at, within the zone that it was lifted from: pinned, open or completed. */
export function dragTargetSlot(target: DragTarget): number {
  'worklet';
  const { visualY, rowHeight, anchor, pinned, pinnedCount, incompleteCount, itemCount, fixedSlot = -1 } = target;
  let first = incompleteCount;
  let last = Math.max(incompleteCount, itemCount - 1);
  if (pinned) {
    first = 0;
    last = Math.max(0, pinnedCount - 1);
  } else if (anchor < incompleteCount) {
    first = pinnedCount;
    last = Math.max(pinnedCount, incompleteCount - 1);
  }
  if (fixedSlot >= 0 && anchor < fixedSlot) last = Math.min(last, fixedSlot - 1);
  else if (fixedSlot >= 0) first = Math.max(first, fixedSlot + 1);
  return slotNear(visualY, rowHeight, { first, last });
}

const zoneDepth = (rowHeight: number) => {
  'worklet';
  return rowHeight * AUTO_SCROLL_ZONE_ROWS;
};

/**
 * How much to narrow the scroll zones, so that lifting a row near an edge does not scroll the page at once. During the
 * drag, pass the previous result as `held`: a zone regains its full size once the row is well outside it.
 */
export function autoScrollSetback(
  rowTop: number,
  rowHeight: number,
  { scrollY, viewport, bottomInset }: VisibleBand,
  held?: ZoneSetback,
): ZoneSetback {
  'worklet';
  const zone = zoneDepth(rowHeight);
  const up = scrollY + zone - rowTop + AUTO_SCROLL_PUSH;
  const down = rowTop + rowHeight - (scrollY + viewport - bottomInset - zone) + AUTO_SCROLL_PUSH;
  if (!held) return { up: Math.max(0, up), down: Math.max(0, down) };
  return { up: up <= 0 ? 0 : held.up, down: down <= 0 ? 0 : held.down };
}

const tenths = (depth: number) => {
  'worklet';
  return Math.floor(Math.min(1, depth) * 10 + 0.5) / 10;
};

export function autoScrollIntent(
  rowTop: number,
  rowHeight: number,
  { scrollY, viewport, bottomInset }: VisibleBand,
  maxScroll: number,
  setback: ZoneSetback = { up: 0, down: 0 },
): ScrollIntent {
  'worklet';
  const zone = zoneDepth(rowHeight);
  const topEdge = scrollY + zone - setback.up;
  const bottomEdge = scrollY + viewport - bottomInset - zone + setback.down;
  if (rowTop <= topEdge && scrollY > 0) return { dir: SCROLL_UP, depth: tenths((topEdge - rowTop) / zone) };
  if (rowTop + rowHeight >= bottomEdge && maxScroll > 0 && scrollY < maxScroll) {
    return { dir: SCROLL_DOWN, depth: tenths((rowTop + rowHeight - bottomEdge) / zone) };
  }
  return { dir: SCROLL_NONE, depth: 0 };
}

/** How many milliseconds auto-scrolling takes to the end of the page. Call this only if the page can scroll. */
export function autoScrollDuration(dir: number, depth: number, scrollY: number, maxScroll: number): number {
  'worklet';
  const remaining = dir === SCROLL_UP ? scrollY : maxScroll - scrollY;
  return ((remaining / maxScroll) * AUTO_SCROLL_MS) / Math.max(AUTO_SCROLL_MIN_DEPTH, depth);
}

type ZonedRow = Pick<RowFragment, 'k' | 'c' | 'p'>;

const zoneOf = (row: ZonedRow) => (row.c ? 'completed' : row.p ? 'pinned' : 'open');

/**
 * The slots that a row may be dragged to: from the first to the last row of its zone (pinned, open or completed), never
 * past the toggle. Rows of another zone may lie in between, such as a task that was just completed.
 */
export function dropRange(rows: readonly ZonedRow[], from: number): { first: number; last: number } {
  const zone = zoneOf(rows[from] as ZonedRow);
  let first = from;
  let last = from;
  for (let slot = from - 1; slot >= 0 && rows[slot]?.k !== 'toggle'; slot--) {
    if (zoneOf(rows[slot] as ZonedRow) === zone) first = slot;
  }
  for (let slot = from + 1; slot < rows.length && rows[slot]?.k !== 'toggle'; slot++) {
    if (zoneOf(rows[slot] as ZonedRow) === zone) last = slot;
  }
  return { first, last };
}

export function moved<Item>(items: readonly Item[], from: number, to: number): Item[] {
  const result = [...items];
  result.splice(to, 0, ...result.splice(from, 1));
  return result;
}
