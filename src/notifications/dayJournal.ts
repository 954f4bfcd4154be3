import type { DayBuckets, Task } from '../db/records';
import { parseUtcMillis } from '../db/values';
import { generateDay, isDayKey, toMarkingFormat } from '../lib/dates';
import type { FeedEntry } from './records';

// The feed's summary of each day: how it began, with the text of the daily greeting, and how it ended.

const DAY_CLOSE_LOOKBACK_DAYS = 7;
const ENTRY_TITLE_MAX = 300;
const ENTRY_BODY_MAX = 500;

/** The parts of a day's greeting that are kept in the feed. */
export interface GreetingRecord {
  title: string;
  message: string;
  carriedCount?: number;
  newCount?: number;
}

export interface DayClose {
  done: number;
  /** Tasks of the day that were still open at its end. */
  carriedOn: number;
}

const dayFeedKey = (day: string) => `day:${day}`;

/** The local day of a timestamp, as YYYY-MM-DD; null if the timestamp cannot be read. */
export function localDayOf(timestamp: unknown): string | null {
  const instant = parseUtcMillis(timestamp);
  return Number.isNaN(instant) ? null : toMarkingFormat(new Date(instant));
}

const cut = (text: unknown, length: number) => (typeof text === 'string' ? text.slice(0, length) : '');

export function dayOpenEntry(greeting: GreetingRecord | null | undefined, day: string): FeedEntry | null {
  if (!greeting || !isDayKey(day)) return null;
  const { title, message, carriedCount = 0, newCount = 0 } = greeting;
  return {
    type: 'day_summary',
    dedupeKey: dayFeedKey(day),
    title: cut(title, ENTRY_TITLE_MAX),
    body: cut(message, ENTRY_BODY_MAX),
    data: { date: day, open: { carried: carriedCount, fresh: newCount } },
  };
}

export function dayCloseEntry(day: string, { done, carriedOn }: DayClose): FeedEntry {
  return {
    type: 'day_summary',
    dedupeKey: dayFeedKey(day),
    title: '',
    body: '',
    data: { date: day, close: { done, carriedOn } },
  };
}

/** Whether a task that now lies on a later day was still open at the end of `day`. */
function wasCarriedOn({ firstDueDate, createdDate, completed, completedDate }: Task, day: string): boolean {
  const createdDay = localDayOf(createdDate);
  if (!firstDueDate || firstDueDate > day || (createdDay && createdDay > day)) return false;
  if (!completed) return true;
  const completedDay = localDayOf(completedDate);
  return !!completedDay && completedDay > day;
}

/** How a past day ended; null for a day without tasks. */
export function dayClose(day: string, tasksByDate: DayBuckets<Task>): DayClose | null {
  if (!isDayKey(day)) return null;
  const close = { done: 0, carriedOn: 0 };
  for (const [taskDay, tasks] of Object.entries(tasksByDate)) {
    if (taskDay < day) continue;
    for (const task of tasks ?? []) {
      if (!task || task.deletedAt) continue;
      if (taskDay === day && task.completed) close.done++;
      else if (taskDay === day || wasCarriedOn(task, day)) close.carriedOn++;
    }
  }
  return close.done || close.carriedOn ? close : null;
}

/** The past days whose end is not yet recorded in the feed, oldest first. On a new phone that is only yesterday. */
export function daysToClose(closedThrough: string | null, today: string): string[] {
  if (!isDayKey(today)) return [];
  const yesterday = generateDay(today, -1);
  if (!isDayKey(closedThrough)) return [yesterday];
  const days: string[] = [];
  for (let back = DAY_CLOSE_LOOKBACK_DAYS; back >= 1; back--) {
    const day = generateDay(today, -back);
    if (day > closedThrough) days.push(day);
  }
  return days;
}

/** Merges an entry into the stored one with the same key. A stored beginning or end of the day is not replaced. */
export function mergeFeedEntry(stored: FeedEntry, incoming: FeedEntry): FeedEntry {
  if (stored.type !== 'day_summary' || incoming.type !== 'day_summary') return stored;
  const open = stored.data.open ?? incoming.data.open;
  const close = stored.data.close ?? incoming.data.close;
  const { title, body } = !stored.data.open && incoming.data.open ? incoming : stored;
  return {
    type: stored.type,
    dedupeKey: stored.dedupeKey,
    title,
    body,
    data: { date: stored.data.date, ...(open && { open }), ...(close && { close }) },
  };
}
