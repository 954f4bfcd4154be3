import { monotonicNow } from '../lib/clock';
import { keyed } from '../lib/keyed';
import { readBeforeWrites } from './queue';
import type { DayBuckets } from './records';

// Reads the tasks of most days lazily: the first screen shows only a few days, and reading years of tasks would take up
// half of the start.

/** How long days are read at a stretch: a touch can wait this long unnoticed. */
const PIECE_MS = 8;

/** One getter for each day that may still have to be read. Calling it again does nothing. */
let unread: Array<() => unknown> = [];

function readFor(ms: number): void {
  const endsAt = monotonicNow() + ms;
  while (unread.length && monotonicNow() < endsAt) {
    try {
      unread.pop()!();
    } catch (error) {
      // Accessing this day will fail as well, but the other days can still be read.
      console.error('[database] a day cannot be read', error);
    }
  }
}

/**
 * Tasks by day, each day read from the database on first access. Before any task changes all remaining days are read,
 * so that every day is as the database has it now.
 */
export function daysReadLater<Row>(days: readonly string[], read: (day: string) => Row[]): DayBuckets<Row> {
  const buckets = keyed<Row[]>();
  unread = days.map((day) => {
    let rows: Row[] | undefined;
    const get = () => {
      rows ??= read(day);
      return rows;
    };
    Object.defineProperty(buckets, day, { get, enumerable: true });
    return get;
  });
  readBeforeWrites(() => readFor(Number.POSITIVE_INFINITY));
  return buckets;
}

/** Reads the remaining days in short slices, so that touches are handled in between. */
export async function readRemainingDays(): Promise<void> {
  while (unread.length) {
    await new Promise<void>((resolve) => setTimeout(resolve, 0));
    readFor(PIECE_MS);
  }
}
