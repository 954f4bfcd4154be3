import type { SurfaceScroll } from '../platform/listSurface';
import { ROW_HEIGHT, SCREEN_HEIGHT } from '../ui/uiConstants';
import { visibleSlots } from './rowDragGeometry';
import type { DrawnRow } from './rowStage';

/** A range of slots, including `last`. `first` is −1 when no row is in view. */
export interface RowRange {
  first: number;
  last: number;
}

/**
 * The list renders a few rows beyond those in view, and moves the rendered range by several rows at a time. So most
 * scrolling renders nothing new.
 */
const WINDOW_STEP = 6;
const WINDOW_MARGIN = 6;

/** The slots that are rendered until the list knows which rows are in view. */
export const FIRST_ROWS: RowRange = { first: 0, last: Math.ceil(SCREEN_HEIGHT / ROW_HEIGHT) };

export function visibleRange({ offset, viewport, top }: SurfaceScroll, count: number): RowRange {
  const first = Math.max(0, Math.floor((offset - top) / ROW_HEIGHT));
  const last = Math.min(count, Math.ceil((offset + viewport - top) / ROW_HEIGHT)) - 1;
  return last < first ? { first: -1, last: -1 } : { first, last };
}

/** The slots to render. A page that cannot be scrolled yet needs only those in view. */
export function windowAround({ offset, viewport, top }: SurfaceScroll, isScrollable: boolean): RowRange {
  if (!isScrollable) return visibleSlots(offset, ROW_HEIGHT, top, viewport);
  const step = (slot: number, round: (value: number) => number) => round(slot / WINDOW_STEP) * WINDOW_STEP;
  return {
    first: step((offset - top) / ROW_HEIGHT - WINDOW_MARGIN, Math.floor),
    last: step((offset + viewport - top) / ROW_HEIGHT + WINDOW_MARGIN, Math.ceil),
  };
}

/** A moving row is rendered while its old or its new slot is in the window. */
export function isInWindow({ slot, from }: Pick<DrawnRow, 'slot' | 'from'>, { first, last }: RowRange): boolean {
  return (slot >= first && slot <= last) || (from >= first && from <= last);
}

export const sameRange = (a: RowRange, b: RowRange) => a.first === b.first && a.last === b.last;
