import { useLayoutEffect } from 'react';
import { ALL_CLEAR_HEIGHT, isAllClear } from '../daylist/allClear';
import type { DayRow } from '../daylist/dayRow';
import { arrivalAt, arrivalScrollShift, syncArrivalAt } from '../daylist/rowArrivals';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { type DayRows, sameRowOrder } from './dayRows';

/**
 * The total height of the rows in points. Only the all-clear row, which says that all is done, is taller than others.
 */
export const heightOf = (rows: readonly DayRow[]) =>
  rows.length * ROW_HEIGHT + (isAllClear(rows.at(-1)) ? ALL_CLEAR_HEIGHT - ROW_HEIGHT : 0);

interface ArrivalScrollHoldProps {
  rows: readonly DayRow[];
  onRows(rows: readonly DayRow[]): void;
}

/** Reports changed rows in a layout effect: the page can then adjust its scroll offset before the rows are painted. */
export function ArrivalScrollHold({ rows, onRows }: ArrivalScrollHoldProps) {
  useLayoutEffect(() => onRows(rows), [rows, onRows]);
  return null;
}

export interface ArrivalShift {
  rows: readonly DayRow[] | null;
  shift: number;
}

/** How far to scroll, in points, so that the rows in view stay put when the user or a sync adds rows above them. */
export function arrivalPush(page: DayRows, before: readonly DayRow[] | null, after: readonly DayRow[]): number {
  const synced = syncArrivalAt();
  if (!before || sameRowOrder(before, after) || !(arrivalAt()?.slide || synced)) return 0;
  return arrivalScrollShift({
    ...{ before, after, rowHeight: ROW_HEIGHT, changed: synced?.ids },
    offset: page.latestScrollOffsetRef.current,
    maxOffset: page.contentHeight.get() + heightOf(after) - heightOf(before) - page.containerHeight.get(),
  });
}

/**
 * Scroll anchoring: returns how far to scroll so that the rows in view stay put when rows above them come or go. Moves
 * the page's stored scroll offsets by the same distance.
 */
export function keepInView(page: DayRows, record: ArrivalShift, after: readonly DayRow[], isMoving: boolean): number {
  const before = record.rows;
  record.rows = after;
  if (sameRowOrder(before, after)) return 0;
  record.shift = isMoving ? 0 : arrivalPush(page, before, after);
  const { latestScrollOffsetRef, preFocusScrollOffsetRef } = page;
  latestScrollOffsetRef.current += record.shift;
  if (preFocusScrollOffsetRef.current !== null) preFocusScrollOffsetRef.current += record.shift;
  return record.shift;
}
