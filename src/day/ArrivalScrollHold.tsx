import { useLayoutEffect } from 'react';
import { ALL_CLEAR_HEIGHT, isAllClear } from '../daylist/allClear';
import type { DayRow } from '../daylist/dayRow';
import { arrivalAt, arrivalScrollShift, syncArrivalAt } from '../daylist/rowArrivals';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { type DayRows, sameRowOrder } from './dayRows';

/** Of the rows on the page; the all-clear row is the last one. */
export const heightOf = (rows: readonly DayRow[]) =>
  rows.length * ROW_HEIGHT + (isAllClear(rows.at(-1)) ? ALL_CLEAR_HEIGHT - ROW_HEIGHT : 0);

interface ArrivalScrollHoldProps {
  rows: readonly DayRow[];
  onRows(rows: readonly DayRow[]): void;
}

/** Tells of other rows before they are seen. */
export function ArrivalScrollHold({ rows, onRows }: ArrivalScrollHoldProps) {
  useLayoutEffect(() => onRows(rows), [rows, onRows]);
  return null;
}

export interface ArrivalShift {
  rows: readonly DayRow[] | null;
  shift: number;
}

/** How far the rows in view are pushed by others that arrive: the user's own, or from a sync. */
export function arrivalPush(page: DayRows, before: readonly DayRow[] | null, after: readonly DayRow[]): number {
  const synced = syncArrivalAt();
  if (!before || sameRowOrder(before, after) || !(arrivalAt()?.slide || synced)) return 0;
  return arrivalScrollShift({
    ...{ before, after, rowHeight: ROW_HEIGHT, changed: synced?.ids },
    offset: page.latestScrollOffsetRef.current,
    maxOffset: page.contentHeight.get() + heightOf(after) - heightOf(before) - page.containerHeight.get(),
  });
}

/** Scrolls the page along with rows that come or go above those in view. */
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
