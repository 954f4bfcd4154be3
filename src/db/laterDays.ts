import { monotonicNow } from '../lib/clock';
import { keyed } from '../lib/keyed';
import { readBeforeWrites } from './queue';
import type { DayBuckets } from './records';

// The first picture shows a few days. With years of tasks, reading all of them would take as long as half the start.

/** As long as a touch can wait unnoticed. */
const PIECE_MS = 8;

/** Each reads a day, unless somebody has asked for it already. */
let unread: Array<() => unknown> = [];

function readFor(ms: number): void {
  const endsAt = monotonicNow() + ms;
  while (unread.length && monotonicNow() < endsAt) {
    try {
      unread.pop()!();
    } catch (error) {
      // Whoever asks for the day fails as well; all others go on.
      console.error('[database] a day cannot be read', error);
    }
  }
}

/**
 * These days of tasks, each of them read when somebody first asks for it. Before any task changes all are read, so every
 * day is as the database has it now.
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

/** Reads what nobody has asked for yet, in pieces that let touches through. */
export async function readRemainingDays(): Promise<void> {
  while (unread.length) {
    await new Promise<void>((resolve) => setTimeout(resolve, 0));
    readFor(PIECE_MS);
  }
}
