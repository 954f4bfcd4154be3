import type { DayBuckets } from '../db/records';
import { compareText, isValidSortKey, keyBetween } from '../lib/sortKeys';

interface Row {
  id: string;
  sortKey?: string | null;
}

/** A row by the day that the caller believes it is on. */
export interface RowRef {
  id: string;
  dateString: string;
}

/** The day's rows; a day that has none gets an empty bucket, which stays. */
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

/** Two phones can give the same key, and must then show the same order. */
export function bySortKey(a: Row, b: Row): number {
  return compareText(a.sortKey, b.sortKey) || compareText(a.id, b.id);
}

const usableKeys = (rows: readonly Row[]) =>
  rows
    .map((row) => row.sortKey)
    .filter(isValidSortKey)
    .sort(compareText);

/** A key before every row's; rows without a usable key do not count. */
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

/** Whether a row that stood in the day before the action is gone from it. */
export function leftDay<R extends Row>(ref: RowRef, before: DayBuckets<R>, after: DayBuckets<R>): boolean {
  const has = (buckets: DayBuckets<R>) => buckets[ref.dateString]?.some((row) => row.id === ref.id) ?? false;
  return has(before) && !has(after);
}

export function forEachBucket<R>(buckets: DayBuckets<R>, visit: (bucket: R[], dateString: string) => void): void {
  for (const day of Object.keys(buckets)) visit(buckets[day], day);
}

/** Takes every row that matches out of its day; days without one stay as they are. */
export function removeWhere<R>(buckets: DayBuckets<R>, matches: (row: R) => boolean): void {
  forEachBucket(buckets, (bucket, day) => {
    if (bucket.some(matches)) buckets[day] = bucket.filter((row) => !matches(row));
  });
}
