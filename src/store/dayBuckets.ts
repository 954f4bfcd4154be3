import { isDraft, original } from '@reduxjs/toolkit';
import type { DayBuckets } from '../db/records';
import { stampAfter } from '../db/values';
import { compareText, isValidSortKey, keyBetween } from '../lib/sortKeys';

interface Row {
  id: string;
  sortKey?: string | null;
}

/** A row's id, and the day on which the caller expects the row. */
export interface RowRef {
  id: string;
  dateString: string;
}

/** Rows that a list held before it was deleted. */
export interface ListRows {
  listId: string;
  ids: readonly string[];
}

/** The rows of a day. If the day is not in the store yet, it is added without rows. */
export function bucketOf<R>(buckets: DayBuckets<R>, dateString: string): R[] {
  buckets[dateString] ??= [];
  return buckets[dateString];
}

export function findInDay<R extends Row>(buckets: DayBuckets<R>, { id, dateString }: RowRef): R | undefined {
  return bucketOf(buckets, dateString).find((row) => row.id === id);
}

/** Takes a row out of its day; undefined when it is not there. */
export function takeFromDay<R extends Row>(buckets: DayBuckets<R>, { id, dateString }: RowRef): R | undefined {
  const bucket = bucketOf(buckets, dateString);
  const index = bucket.findIndex((row) => row.id === id);
  return index < 0 ? undefined : bucket.splice(index, 1)[0];
}

/** Takes many rows out of their days at once. */
export function takeRows<R extends Row>(buckets: DayBuckets<R>, refs: readonly RowRef[]): void {
  const plain = plainRows(buckets);
  const gone = new Map<string, Set<string>>();
  for (const { id, dateString } of refs) {
    if (!gone.has(dateString)) gone.set(dateString, new Set());
    gone.get(dateString)!.add(id);
  }
  for (const [day, ids] of gone) if (plain[day]) buckets[day] = plain[day].filter(({ id }) => !ids.has(id));
}

/**
 * Sorts rows by their sort key. Two phones can create the same key, so the ids are compared as well: both phones then
 * show the same order.
 */
export function bySortKey(a: Row, b: Row): number {
  return compareText(a.sortKey, b.sortKey) || compareText(a.id, b.id);
}

const usableKeys = (rows: readonly Row[]) =>
  rows
    .map((row) => row.sortKey)
    .filter(isValidSortKey)
    .sort(compareText);

/** A sort key that comes before those of all rows. Rows without a valid key are ignored. */
export function keyBeforeAll(rows: readonly Row[]): string {
  return keyBetween(null, usableKeys(rows)[0] ?? null);
}

export function keyAfterAll(rows: readonly Row[]): string {
  return keyBetween(usableKeys(rows).at(-1) ?? null, null);
}

/**
 * The row as an action left it, or null when the action did not change it. Only the days that the action touched are
 * searched, so the cost does not grow with the number of rows.
 */
export function changedRow<R extends Row>(id: string, before: DayBuckets<R>, after: DayBuckets<R>): R | null {
  if (before === after) return null;
  for (const day of Object.keys(after)) {
    const bucket = after[day];
    if (bucket === before[day]) continue;
    const row = bucket.find((candidate) => candidate.id === id);
    if (row && !before[day]?.includes(row)) return row;
  }
  return null;
}

/** Whether an action has taken the row out of the given day. */
export function leftDay<R extends Row>(ref: RowRef, before: DayBuckets<R>, after: DayBuckets<R>): boolean {
  const has = (buckets: DayBuckets<R>) => buckets[ref.dateString]?.some((row) => row.id === ref.id) ?? false;
  return has(before) && !has(after);
}

/** Every row that an action added or changed. */
export function changedRows<R>(before: DayBuckets<R>, after: DayBuckets<R>): R[] {
  return Object.keys(after).flatMap((day) => {
    if (after[day] === before[day]) return [];
    const old = new Set(before[day]);
    return after[day].filter((row) => !old.has(row));
  });
}

/**
 * The rows as they were before the reducer began, without Immer's drafts. For code that reads all rows: a draft of each
 * would cost more than the change itself.
 */
export function plainRows<R>(buckets: DayBuckets<R>): DayBuckets<R> {
  return isDraft(buckets) ? (original(buckets as object) as DayBuckets<R>) : buckets;
}

/**
 * Replaces each day's rows by what `change` returns. A day that gets the same rows keeps its array, so that its
 * selectors see no change.
 */
function changeDays<R>(buckets: DayBuckets<R>, change: (bucket: R[]) => R[]): void {
  const plain = plainRows(buckets);
  for (const day of Object.keys(plain)) {
    const rows = change(plain[day]);
    if (rows.length !== plain[day].length || rows.some((row, index) => row !== plain[day][index])) buckets[day] = rows;
  }
}

/** Replaces every row for which `change` returns another record. */
export function replaceRows<R>(buckets: DayBuckets<R>, change: (row: R) => R): void {
  changeDays(buckets, (bucket) => bucket.map(change));
}

/** Moves rows back to a restored list, whatever day they are on by now. */
export function returnToList<R extends Row & { listId?: string | null; updatedDate: string }>(
  buckets: DayBuckets<R>,
  { listId, ids }: ListRows,
): void {
  const returning = new Set(ids);
  replaceRows(buckets, (row) =>
    returning.has(row.id) ? { ...row, listId, updatedDate: stampAfter(row.updatedDate) } : row,
  );
}

/** Takes every row that matches out of its day. */
export function removeWhere<R>(buckets: DayBuckets<R>, matches: (row: R) => boolean): void {
  changeDays(buckets, (bucket) => bucket.filter((row) => !matches(row)));
}

export const rowsById = <R extends Row>(buckets: DayBuckets<R>): Map<string, R> =>
  new Map(Object.values(buckets).flatMap((bucket) => bucket.map((row) => [row.id, row] as const)));
