import type { ScheduleOption, Task } from '../db/records';
import { parseUtcMillis } from '../db/values';
import { addDays, daysBetween, fromMarkingFormat, toMarkingFormat } from '../lib/dates';

// Reminder times: how long ago they fell due, and how they move when a task gets another day. Instants are epoch
// milliseconds. NaN stands for a missing time: every comparison with it is false.

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

type Day = string | null | undefined;

/** When a reminder is due, in epoch milliseconds; NaN when there is none or it cannot be read. */
export function reminderDueMs(time: string | number | null | undefined): number {
  return parseUtcMillis(time);
}

type Timed = Partial<Pick<Task, 'time' | 'completed'>>;

export function isTaskOverdue(task: Timed | null | undefined, nowMs = Date.now()): boolean {
  return !!task?.time && !task.completed && reminderDueMs(task.time) <= nowMs;
}

/** How long ago something was, in the largest whole unit; days are calendar days. */
export interface ElapsedAge {
  unit: 'now' | 'm' | 'h' | 'd';
  n: number;
  /** When the age changes next; Infinity for days, which change with the date. */
  changesAtMs: number;
}

function daysSince(startMs: number, nowMs: number, todayDate: Day): number {
  const days = todayDate ? daysBetween(new Date(startMs), fromMarkingFormat(todayDate)) : Number.NaN;
  return Math.max(1, Number.isNaN(days) ? Math.floor((nowMs - startMs) / DAY_MS) : days);
}

/** Null for an instant that is still ahead. */
export function elapsedAge(startMs: number | null | undefined, nowMs: number, todayDate: Day): ElapsedAge | null {
  if (typeof startMs !== 'number' || !(startMs <= nowMs)) return null;
  const elapsed = nowMs - startMs;
  if (elapsed < MINUTE_MS) return { unit: 'now', n: 0, changesAtMs: startMs + MINUTE_MS };
  if (elapsed >= DAY_MS) return { unit: 'd', n: daysSince(startMs, nowMs, todayDate), changesAtMs: Infinity };
  const [unit, unitMs] = elapsed < HOUR_MS ? (['m', MINUTE_MS] as const) : (['h', HOUR_MS] as const);
  const n = Math.floor(elapsed / unitMs);
  return { unit, n, changesAtMs: startMs + (n + 1) * unitMs };
}

const isDate = (date: Date) => !Number.isNaN(date.getTime());

/** Null when `day` is not a valid day. */
function timeOnDay(day: Day, time: Date, precise = false): Date | null {
  const date = day ? fromMarkingFormat(day) : null;
  if (!date || !isDate(date)) return null;
  if (precise) date.setHours(time.getHours(), time.getMinutes(), time.getSeconds(), time.getMilliseconds());
  else date.setHours(time.getHours(), time.getMinutes(), 0, 0);
  return date;
}

/** The next whole hour. */
export function defaultReminderDate(now = new Date()): Date {
  const date = new Date(now);
  date.setHours(now.getHours() + 1, 0, 0, 0);
  return date;
}

/** Moves a reminder that lies before the task's future day to that day. Other reminders are returned unchanged. */
export function onTaskDay(date: Date, taskDay: Day, now = new Date()): Date {
  if (!taskDay || taskDay <= toMarkingFormat(now) || toMarkingFormat(date) >= taskDay) return date;
  return timeOnDay(taskDay, date, true) ?? date;
}

/**
 * Moves a draft's reminder to the draft's day, at the same time of day. If that moment has passed, uses the same time
 * today or, if that has passed too, tomorrow. Returns `date` itself if it is already on the draft's day.
 */
export function onDraftDay(date: Date, day: Day, now = new Date()): Date {
  return toMarkingFormat(date) === day ? date : pickedReminderDate(date, day, now);
}

type Preset = Pick<ScheduleOption, 'type' | 'offset' | 'time'>;

/** The reminder date of a preset; null if it has no time. A time that has passed today is not moved to tomorrow. */
export function presetReminderDate(preset: Preset | null | undefined, taskDay: Day, now = new Date()): Date | null {
  if (preset?.type === 'offset') return new Date(now.getTime() + (preset.offset ?? 0) * 1000);
  if (preset?.type !== 'atTime') return null;
  const [hours, minutes] = (preset.time ?? '').split(':').map(Number);
  const date = new Date(now);
  date.setHours(hours, minutes, 0, 0);
  return isDate(date) ? onTaskDay(date, taskDay, now) : null;
}

/**
 * The reminder date for the time of day in `picked`: on the task's day if that is in the future, otherwise today or, if
 * the time has already passed, tomorrow.
 */
export function pickedReminderDate(picked: Date, taskDay: Day, now = new Date()): Date {
  const today = toMarkingFormat(now);
  const future = taskDay && taskDay > today ? timeOnDay(taskDay, picked) : null;
  const date = future ?? timeOnDay(today, picked) ?? now;
  return date <= now ? addDays(date, 1) : date;
}

/** Moves an expired reminder to the same time on `day`. Null if it has not expired, or if the new time is past too. */
export function expiredReminderOnDay(
  time: string | number | null | undefined,
  day: Day,
  now = new Date(),
): Date | null {
  const dueMs = reminderDueMs(time);
  if (!(dueMs <= now.getTime())) return null;
  const date = timeOnDay(day, new Date(dueMs));
  return date && date > now ? date : null;
}

/** The date of a reminder that is switched on: the old one if it lies in the future, otherwise the next whole hour. */
export function switchOnDate(date: Date, now = new Date()): Date {
  return date > now ? date : defaultReminderDate(now);
}

export function hasReminder(task: Partial<Pick<Task, 'time' | 'scheduleOptionId'>> | null | undefined): boolean {
  return !!task && (!Number.isNaN(reminderDueMs(task.time)) || !!task.scheduleOptionId);
}

/** Whether a task moves to the day of its new reminder: yes, unless that day is in the past. */
export function reminderDayTakesRow(date: Date, now = new Date()): boolean {
  return toMarkingFormat(date) >= toMarkingFormat(now);
}
