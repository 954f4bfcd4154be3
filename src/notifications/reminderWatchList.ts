import { parseUtcMillis } from '../db/values';
import type { FeedEntry } from './records';
import { reminderDueMs } from './reminderDates';

// The system rings a reminder without telling the app. So the app notes when each reminder is expected to ring: an
// entry whose moment has passed, and whose alarm the device no longer holds, has rung.

const MINUTE_MS = 60_000;
const TITLE_LENGTH = 300;
const TEXT_LENGTH = 500;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export interface ReminderWatchEntry {
  /** The id of the task. */
  id: string;
  /** When the reminder is due, as ISO text. */
  time: string;
  /** The start of the minute in which the reminder is expected to ring, as ISO text. */
  at: string;
  text: string;
}

/** An alarm that the device holds; its time may be unreadable. */
export interface PendingReminder {
  id: string;
  time: string;
  offsetSec: number;
}

export interface RemindedTask {
  id: string;
  text?: string | null;
  time: string;
}

/** The instant as ISO text, so that times can be compared as text; null when it cannot be read. */
export function canonicalTime(time: unknown): string | null {
  const date = new Date(parseUtcMillis(time));
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

export const wholeMinute = (ms: number) => Math.floor(ms / MINUTE_MS) * MINUTE_MS;

/**
 * The minute in which an alarm rings: `offsetSec` before the due time, or at the due time if that moment has passed.
 */
export function alertInstant(dueMs: number, offsetSec: number, nowMs: number): number {
  const early = dueMs - (Number(offsetSec) || 0) * 1000;
  return wholeMinute(early > nowMs ? early : dueMs);
}

interface Scheduled extends RemindedTask {
  offsetSec?: number;
  nowMs: number;
}

/** Null for a reminder that would ring in this minute or has rung. */
export function watchEntry({ id, text, time, offsetSec = 0, nowMs }: Scheduled): ReminderWatchEntry | null {
  const canonical = canonicalTime(time);
  if (!canonical || !id) return null;
  const at = alertInstant(Date.parse(canonical), offsetSec, nowMs);
  return at > nowMs ? { id, time: canonical, at: new Date(at).toISOString(), text: text || '' } : null;
}

type Watch = readonly ReminderWatchEntry[];

/** Removes a task's future reminders from the list. Past ones may have rung, and stay until that is recorded. */
export function unwatchOne(watch: Watch, id: string, nowMs: number): ReminderWatchEntry[] {
  return watch.filter((entry) => entry.id !== id || Date.parse(entry.at) <= nowMs);
}

export function watchOne(
  watch: Watch,
  id: string,
  entry: ReminderWatchEntry | null,
  nowMs: number,
): ReminderWatchEntry[] {
  return [...unwatchOne(watch, id, nowMs), ...(entry ? [entry] : [])];
}

function readEntry(value: any): ReminderWatchEntry[] {
  const { id, time, at, text } = value ?? {};
  const isUsable = typeof id === 'string' && id && typeof time === 'string' && time === canonicalTime(time);
  if (!isUsable || !canonicalTime(at)) return [];
  return [{ id, time, at, text: typeof text === 'string' ? text : '' }];
}

/** Reads the stored list of watched reminders, and leaves out unusable entries. */
export function parseWatch(stored: string | null): ReminderWatchEntry[] {
  try {
    const list: unknown = JSON.parse(stored ?? '[]');
    return Array.isArray(list) ? list.flatMap(readEntry) : [];
  } catch {
    return [];
  }
}

function reminderRangKey(id: string, time: string): string {
  return `reminder:${id}:${canonicalTime(time)}`;
}

/** The watched reminders that have rung, oldest first, each once. */
export function rangSince(
  watch: Watch,
  pending: readonly Pick<PendingReminder, 'id' | 'time'>[],
  nowMs: number,
): ReminderWatchEntry[] {
  const pendingTimes = new Map<string, number[]>();
  for (const { id, time } of pending) pendingTimes.set(id, [...(pendingTimes.get(id) ?? []), reminderDueMs(time)]);
  // A pending alarm with an unreadable time may belong to any reminder of the task, so none of them counts as rung.
  const isPending = ({ id, time }: ReminderWatchEntry) =>
    !!pendingTimes.get(id)?.some((due) => Number.isNaN(due) || due === Date.parse(time));

  const rang = watch
    .filter((entry) => Date.parse(entry.at) <= nowMs && !isPending(entry))
    .sort((a, b) => Date.parse(a.at) - Date.parse(b.at));
  const first = new Map<string, ReminderWatchEntry>();
  for (const entry of rang) {
    const key = reminderRangKey(entry.id, entry.time);
    if (!first.has(key)) first.set(key, entry);
  }
  return [...first.values()];
}

/** Null if the id is not a UUID: the service has no such task. Keep the field order: entries are compared as JSON. */
export function reminderRangEntry(entry: ReminderWatchEntry): FeedEntry | null {
  const time = canonicalTime(entry.time);
  const at = canonicalTime(entry.at);
  if (!time || !at || !UUID.test(entry.id)) return null;
  return {
    type: 'reminder_rang',
    dedupeKey: reminderRangKey(entry.id, time),
    title: entry.text.slice(0, TITLE_LENGTH),
    body: '',
    data: { taskId: entry.id, time, at, text: entry.text.slice(0, TEXT_LENGTH) },
  };
}

interface AfterReconcile {
  watch?: Watch;
  schedule?: readonly RemindedTask[];
  cancel?: readonly string[];
  offsetSec?: number;
  nowMs: number;
}

/** The alarms to watch after a reconcile: those that the device held before, minus cancelled ones, plus new ones. */
export function watchAfter(
  pending: readonly PendingReminder[],
  rows: readonly RemindedTask[],
  { watch = [], schedule = [], cancel = [], offsetSec = 0, nowMs }: AfterReconcile,
): ReminderWatchEntry[] {
  const changed = new Set([...cancel, ...schedule.map(({ id }) => id)]);
  const tasks = new Map(rows.map((row) => [row.id, row]));
  const kept = new Map<string, ReminderWatchEntry>();
  for (const { id, time, offsetSec: ownOffset } of pending) {
    const canonical = canonicalTime(time);
    const key = `${id} ${canonical}`;
    if (!id || !canonical || changed.has(id) || kept.has(key)) continue;
    const known = watch
      .filter((entry) => entry.id === id && entry.time === canonical)
      .reduce<ReminderWatchEntry | null>((last, entry) => (last && last.at >= entry.at ? last : entry), null);
    const task = tasks.get(id);
    if (known) kept.set(key, known);
    else if (task) {
      const at = new Date(alertInstant(Date.parse(canonical), ownOffset, nowMs)).toISOString();
      kept.set(key, { id, time: canonical, at, text: task.text || '' });
    }
  }
  return [...kept.values(), ...schedule.flatMap((task) => watchEntry({ ...task, offsetSec, nowMs }) ?? [])];
}
