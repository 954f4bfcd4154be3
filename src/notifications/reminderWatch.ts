import { getFeedMeta, setFeedMeta } from '../db/feedStore';
import { serialChain } from '../lib/serialChain';
import { device } from '../platform/device';
import {
  parseWatch,
  type RemindedTask,
  type ReminderWatchEntry,
  unwatchOne,
  watchEntry,
  watchOne,
} from './reminderWatchList';

/** The database key of the list of watched reminders. */
const REMINDER_WATCH = 'reminderWatch';

type Transform = (watch: ReminderWatchEntry[]) => ReminderWatchEntry[] | null | Promise<ReminderWatchEntry[] | null>;

/** Raised at a sign-out. An update that was requested earlier sees that the number has changed, and writes nothing. */
let generation = 0;
const inOrder = serialChain();

/** Whether the device keeps the reminders and can list them. */
function taskRemindersAvailable(): boolean {
  try {
    return device().alarms?.hasTaskReminders() === true;
  } catch {
    return false;
  }
}

/**
 * Stores what `transform` makes of the list of watched reminders; null leaves the list alone. Updates run one after
 * another, so that none comes between a reconcile's reading and its writing.
 */
export function updateReminderWatch(transform: Transform): Promise<void> {
  if (!taskRemindersAvailable()) return Promise.resolve();
  const own = generation;
  return inOrder(async () => {
    const stored = await getFeedMeta(REMINDER_WATCH);
    const next = await transform(parseWatch(stored));
    const text = next && JSON.stringify(next);
    if (text && text !== stored && own === generation) await setFeedMeta(REMINDER_WATCH, text);
  });
}

const warnOfFailure = (error: unknown) => console.warn('[reminderWatch] failed', error);

/** Notes when the task's reminder will ring, in place of the time noted before. */
export async function watchReminder(reminder: RemindedTask & { offsetSec: number; nowMs?: number }): Promise<void> {
  const { id, nowMs = Date.now() } = reminder;
  if (!id) return;
  const entry = watchEntry({ ...reminder, nowMs });
  await updateReminderWatch((watch) => watchOne(watch, id, entry, nowMs)).catch(warnOfFailure);
}

export async function unwatchReminder(id: string, nowMs = Date.now()): Promise<void> {
  if (!id) return;
  await updateReminderWatch((watch) => {
    const left = unwatchOne(watch, id, nowMs);
    return left.length < watch.length ? left : null;
  }).catch(warnOfFailure);
}

/** Stops pending updates at a sign-out. The caller, `clearFeedOutbox`, also deletes the stored list. */
export function forgetReminderWatch(): void {
  generation++;
}
