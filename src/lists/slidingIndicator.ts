import type { List } from '../db/records';
import { LIST_FILTER_ALL } from '../ui/uiConstants';

/** A pill's box in the row of pills, without its margins. */
export interface PillBox {
  x: number;
  width: number;
}
/** The boxes of the pills. The keys are pill ids, as strings. */
export type PillLayouts = Record<string, PillBox>;
/** The pill ids, as strings, in the order of the bar; "All" comes first. */
export type PillOrder = string[];
export type ListFilter = List | typeof LIST_FILTER_ALL;

export interface Span {
  x: number;
  w: number;
}

export const PILL_GAP = 8;
const INDICATOR_MAX_SQUASH = 0.12;

/** The boxes of the remaining pills once a pill has left the row. */
export function closePillGap(layouts: PillLayouts, removedId: string | number): PillLayouts {
  const gone = layouts[removedId];
  const rest: PillLayouts = {};
  for (const [id, box] of Object.entries(layouts)) {
    if (id === String(removedId)) continue;
    rest[id] = gone && box.x > gone.x ? { x: box.x - gone.width - PILL_GAP, width: box.width } : box;
  }
  return rest;
}

/**
 * The boxes of all pills while one of them leaves. At a `progress` of 1 they lie where `closePillGap` puts them; a
 * spring may go beyond that.
 */
export function drawnPillLayouts(layouts: PillLayouts, exitId: string | null, progress: number): PillLayouts {
  'worklet';
  const gone = exitId === null ? undefined : layouts[exitId];
  if (!gone || progress === 0) return layouts;

  const shift = (gone.width + PILL_GAP) * progress;
  const drawn: PillLayouts = {};
  for (const id in layouts) {
    const box = layouts[id];
    drawn[id] = box.x > gone.x ? { x: box.x - shift, width: box.width } : box;
  }
  return drawn;
}

export function maxScrollAfterExit(contentWidth: number, viewWidth: number, exitWidth: number): number {
  return Math.max(0, contentWidth - exitWidth - PILL_GAP - viewWidth);
}

/** The index of the active filter. If it is missing in `filters`, this is 0, the index of "All". */
export function activeFilterIndexOf(
  filters: ReadonlyArray<{ id: string | number }> | null | undefined,
  activeId: string | number | null | undefined,
): number {
  const wanted = activeId ?? LIST_FILTER_ALL.id;
  return Math.max(0, filters?.findIndex(({ id }) => id === wanted) ?? 0);
}

/**
 * Fills `out` with the box at `p`, a fractional index into the order. If `p` lies beyond the first or last pill, the
 * result is the box of that pill, moved outwards.
 */
export function pillSpanAt(layouts: PillLayouts, order: PillOrder, p: number, out: Span): Span | null {
  'worklet';
  const last = order.length - 1;
  if (last < 0) return null;

  const low = Math.min(Math.max(Math.floor(p), 0), last);
  const box = layouts[order[low]];
  if (!box) return null;

  const beyond = p < 0 ? p : Math.max(0, p - last);
  const next = beyond === 0 ? layouts[order[Math.min(low + 1, last)]] : undefined;
  const part = next ? p - low : 0;
  out.x = box.x + beyond * box.width + (next ? (next.x - box.x) * part : 0);
  out.w = box.width + (next ? (next.width - box.width) * part : 0);
  return out;
}

export interface LiquidSpan extends Span {
  scaleY: number;
}

/** The box of the highlight, from its head to the tail that follows it. The more it stretches, the flatter it is. */
export function liquidSpan(layouts: PillLayouts, order: PillOrder, head: number, tail: number): LiquidSpan | null {
  'worklet';
  const at = pillSpanAt(layouts, order, head, { x: 0, w: 0 });
  if (!at) return null;
  if (tail === head) return { x: at.x, w: at.w, scaleY: 1 };

  const behind = pillSpanAt(layouts, order, tail, { x: 0, w: 0 }) ?? at;
  const left = Math.min(at.x, behind.x);
  const w = Math.max(at.x + at.w, behind.x + behind.w) - left;
  const stretch = at.w > 0 ? Math.min(Math.max(w / at.w - 1, 0), 1) : 0;
  return { x: left, w, scaleY: 1 - INDICATOR_MAX_SQUASH * stretch };
}

/** Whether the highlight's tail jumps with its head. It does when the head jumps between pills, not when it glides. */
export function tailSnaps(previous: number | null | undefined, next: number): boolean {
  'worklet';
  if (previous == null) return true;
  return previous !== next && Number.isInteger(previous) && Number.isInteger(next);
}

/**
 * The bar scrolls to the active pill. While an item is being written or edited it does not, but catches up afterwards.
 */
export function followActivePill(
  shown: number | null,
  next: number,
  paused: boolean,
): { shown: number | null; scroll: boolean } {
  return paused ? { shown, scroll: false } : { shown: next, scroll: next !== shown };
}
