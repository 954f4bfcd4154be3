import { parseUtcMillis } from '../../src/db/values';
import { toMarkingFormat } from '../../src/lib/dates';
import { alertInstant } from '../../src/notifications/reminderWatchList';
import { readJson, type TextStorage } from './textStorage';

const KEY = 'tolvo.alarms';
/** How many alarms are remembered after they have rung. */
const MEMORY = 200;
/** A daily summary that is later than this does not ring any more: it is only useful in the morning. */
const DAILY_PATIENCE_MINUTES = 60;

export interface Reminder {
  id: string;
  text: string;
  time: string;
  offsetSec: number;
  /** Epoch milliseconds of the start of the minute in which the alarm rings. */
  at: number;
}

interface RangOnce {
  id: string;
  at: number;
}

export interface DailySlot {
  id: string;
  /** When the daily summary rings, in minutes since local midnight. */
  minute: number;
  /** The last local day whose summary has rung or was skipped. */
  lastDay: string;
}

/** The summary's UTC `time`, and the local minute of the day at which it rings, even after a change of time zone. */
interface ChosenHour {
  time: string;
  minute: number;
}

interface StoredAlarms {
  reminders: Reminder[];
  rang: RangOnce[];
  daily: DailySlot | null;
  hour: ChosenHour | null;
}

const minuteOfDay = (date: Date) => date.getHours() * 60 + date.getMinutes();
const dayBefore = (date: Date) => toMarkingFormat(new Date(date.getFullYear(), date.getMonth(), date.getDate() - 1));

/** When an alarm rings, in epoch milliseconds; null when its time is unreadable or has passed. */
export function ringingMinute(time: string, offsetSec: number, now: number): number | null {
  const due = parseUtcMillis(time);
  return due > now ? alertInstant(due, offsetSec, now) : null;
}

/** The alarms that are set, stored so that they outlast the page. An alarm that rings leaves the list. */
export class AlarmList {
  private reminders: Reminder[] = [];
  /** Alarms that have rung. They must not ring again when the clock is turned back. */
  private rang: RangOnce[] = [];
  private daily: DailySlot | null = null;
  private hour: ChosenHour | null = null;

  constructor(private readonly storage: TextStorage) {
    Object.assign(this, readJson<Partial<StoredAlarms>>(storage, KEY));
  }

  pending(): readonly Reminder[] {
    return this.reminders;
  }

  dailySlot(): DailySlot | null {
    return this.daily;
  }

  /** Replaces any earlier reminder with the same id. */
  set(reminder: Omit<Reminder, 'at'>, now: number): void {
    const at = ringingMinute(reminder.time, reminder.offsetSec, now);
    this.reminders = this.reminders.filter(({ id }) => id !== reminder.id);
    if (at !== null) this.reminders.push({ ...reminder, at });
    this.store();
  }

  remove(id: string): void {
    this.reminders = this.reminders.filter((reminder) => reminder.id !== id);
    if (this.daily?.id === id) this.daily = null;
    this.store();
  }

  /** Removes all due reminders and returns those still worth ringing. */
  takeRinging(now: Date): Reminder[] {
    const nowMs = now.getTime();
    const due = this.reminders.filter(({ at }) => at <= nowMs);
    if (!due.length) return due;
    // A reminder missed yesterday still rings this morning. Older ones, as after a holiday, are dropped.
    const yesterday = dayBefore(now);
    const isFresh = ({ at }: Reminder) => toMarkingFormat(new Date(at)) >= yesterday;
    const ringing = due.filter(
      (reminder) => isFresh(reminder) && !this.rang.some(({ id, at }) => id === reminder.id && at === reminder.at),
    );
    this.reminders = this.reminders.filter((reminder) => !due.includes(reminder));
    this.rang = [...this.rang, ...ringing.map(({ id, at }) => ({ id, at }))].slice(-MEMORY);
    this.store();
    return ringing;
  }

  /** The local minute at which the summary for this UTC `time` rings. In another time zone it keeps its local hour. */
  dailyMinute(time: string): number {
    return this.hour?.time === time ? this.hour.minute : minuteOfDay(new Date(parseUtcMillis(time)));
  }

  /** Sets the only daily summary. One with another id is replaced as well, since ids change with the user. */
  setDaily(id: string, time: string, now: Date): void {
    const minute = this.dailyMinute(time);
    if (Number.isNaN(minute)) return;
    this.hour = { time, minute };
    if (this.daily?.id !== id || this.daily.minute !== minute)
      this.daily = { id, minute, lastDay: minuteOfDay(now) >= minute ? toMarkingFormat(now) : dayBefore(now) };
    this.store();
  }

  clearDaily(): void {
    this.daily = null;
    this.store();
  }

  /** True once a day, when the daily summary is due. */
  takeDaily(now: Date): boolean {
    const today = toMarkingFormat(now);
    // A day in the future means that the clock had been ahead and was corrected.
    if (this.daily && this.daily.lastDay > today) this.daily.lastDay = today;
    if (!this.daily || this.daily.lastDay === today) return false;
    const late = minuteOfDay(now) - this.daily.minute;
    if (late < 0) return false;
    this.daily = { ...this.daily, lastDay: today };
    this.store();
    return late < DAILY_PATIENCE_MINUTES;
  }

  private store(): void {
    const { reminders, rang, daily, hour } = this;
    this.storage.setItem(KEY, JSON.stringify({ reminders, rang, daily, hour } satisfies StoredAlarms));
  }
}
