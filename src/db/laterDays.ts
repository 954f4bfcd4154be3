import { monotonicNow } from '../lib/clock';
import { keyed } from '../lib/keyed';
import { readBeforeWrites } from './queue';
import type { DayBuckets } from './records';

// Reads the tasks of most days only when they are needed. The first screen shows only a few days, and reading years of
// tasks would take up half of the app's start.

/** Reading pauses after this long, so that touches are handled. Nobody notices a delay of this length. */
const PIECE_MS = 8;

/** One function for each day that may still have to be read. It reads the day, unless that was done already. */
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
 * Returns the tasks by day. A day is read from the database on first access. Days that nobody has accessed yet are read
 * before any task is written, so every day holds the tasks as they were at the time of this call.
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

/** Reads the days that were not accessed yet, in short slices, so that touches are handled in between. */
export async function readRemainingDays(): Promise<void> {
  while (unread.length) {
    await new Promise<void>((resolve) => setTimeout(resolve, 0));
    readFor(PIECE_MS);
  }
}
