import { toIsoUtc } from '../db/values';
import { device } from '../platform/device';
import { getState } from './access';

const BADGE_DELAY_MS = 250;

let badgeTimer: ReturnType<typeof setTimeout> | null = null;
let unwatch: (taskId: string) => Promise<void> = async () => {};

const recountBadge = () => {
  badgeTimer = null;
  // The badge is right again after the next change; nobody needs to hear of this failure.
  device()
    .utils.refreshAppBadge()
    .catch(() => {});
};

/** Recounts the launcher badge once per burst of changes, 250 ms after the first. */
export function refreshAppBadge(): void {
  badgeTimer ??= setTimeout(recountBadge, BADGE_DELAY_MS);
}

export function refreshAppBadgeNow(): void {
  if (badgeTimer) clearTimeout(badgeTimer);
  recountBadge();
}

/** The reminder watch, which records reminders that rang, has to forget a cancelled one. */
export function onReminderCancelled(forget: (taskId: string) => Promise<void>): void {
  unwatch = forget;
}

export function cancelReminder(taskId: string | null | undefined): void {
  if (!taskId) return;
  // A reminder that is not there any more is as good as cancelled.
  device()
    .utils.removeNotification(taskId)
    .catch(() => {});
  void unwatch(taskId);
}

type ScheduleReminder = (taskId: string, text: string, time: string) => void;

let schedule: ScheduleReminder = (taskId, text, time) => {
  const minutesBefore = Math.max(0, getState().settings?.defaultNotifyBefore || 0);
  device()
    .utils.scheduleNotification(taskId, text, toIsoUtc(time) ?? time, minutesBefore * 60)
    .catch((error) => console.warn('[reminders] scheduling failed', error));
};

/** The reminders' own part also watches what it schedules and asks for the permissions that ringing needs. */
export function onScheduleReminder(scheduleAndWatch: ScheduleReminder): void {
  schedule = scheduleAndWatch;
}

export function scheduleTaskNotification(taskId: string, text: string, time: string): void {
  schedule(taskId, text, time);
}
