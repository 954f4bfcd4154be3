import { keylessLast, type ReadAgain } from '../db/preload';
import type { DayBuckets } from '../db/records';
import { groupRows } from '../db/rowConverters';
import { keyed } from '../lib/keyed';

const isSameValue = (a: unknown, b: unknown): boolean =>
  a === b || (Array.isArray(a) && Array.isArray(b) && a.length === b.length && a.every((value, at) => value === b[at]));

function isSameRecord<Row extends object>(stored: Row | undefined, read: Row): stored is Row {
  if (!stored) return false;
  const fields = Object.keys(read) as Array<keyof Row>;
  return (
    fields.length === Object.keys(stored).length && fields.every((field) => isSameValue(stored[field], read[field]))
  );
}

interface Identified {
  id: string;
}

function keepEach<Row extends Identified>(stored: readonly Row[] | undefined, read: Row[]): Row[] {
  if (!stored?.length) return read;
  const known = new Map(stored.map((row) => [row.id, row]));
  return read.map((row) => {
    const own = known.get(row.id);
    return isSameRecord(own, row) ? own : row;
  });
}

/** Keeps the store's own objects for rows that are equal in the database, so that only changed rows re-render. */
export function keepUnchanged<Row extends Identified>(stored: Row[], read: Row[]): Row[] {
  const kept = keepEach(stored, read);
  return kept.length === stored.length && kept.every((row, at) => row === stored[at]) ? stored : kept;
}

/** Like `keepUnchanged`, for rows by day. Each day gets a new array, which makes its page sort the rows again. */
export function keepUnchangedRows<Row extends Identified>(
  stored: DayBuckets<Row>,
  read: DayBuckets<Row>,
): DayBuckets<Row> {
  return keyed(Object.entries(read).map(([day, rows]) => [day, keepEach(stored[day], rows)]));
}

/**
 * Updates the store's days with rows that were read again from the database. A day in which no row differs keeps its
 * array, so that its page does not sort again.
 */
export function withReadAgain<Row extends Identified & { dateString: string; sortKey?: string | null }>(
  stored: DayBuckets<Row>,
  { ids, places, rows }: ReadAgain<Row>,
): DayBuckets<Row> {
  const arrived = groupRows(
    rows,
    (row) => row,
    ({ dateString }) => dateString,
  );
  let days = stored;
  for (const day of places) {
    const before = stored[day] ?? [];
    const others = before.filter((row) => !ids.has(row.id));
    const again = keepEach(before, arrived[day] ?? []);
    if (others.length + again.length === before.length && again.every((row) => before.includes(row))) continue;
    if (days === stored) days = Object.assign(keyed<Row[]>(), stored);
    if (others.length + again.length) days[day] = [...others, ...again].sort(keylessLast);
    else delete days[day];
  }
  return days;
}
