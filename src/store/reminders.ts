import { toIsoUtc } from '../db/values';
import { device } from '../platform/device';
import { notificationsSeam } from '../seams/notifications';
import { getState } from './access';

const BADGE_DELAY_MS = 250;

let badgeTimer: ReturnType<typeof setTimeout> | null = null;

const recountBadge = () => {
  badgeTimer = null;
  // A failure is ignored: the badge is counted again after the next change.
  device()
    .utils.refreshAppBadge()
    .catch(() => {});
};

/** Updates the number on the app's icon, once for a burst of changes, 250 ms after the first. */
export function refreshAppBadge(): void {
  badgeTimer ??= setTimeout(recountBadge, BADGE_DELAY_MS);
}

export function refreshAppBadgeNow(): void {
  if (badgeTimer) clearTimeout(badgeTimer);
  recountBadge();
}

export function cancelTaskNotification(taskId: string | null | undefined): void {
  if (!taskId) return;
  // A failure is ignored: a reminder that no longer exists is as good as cancelled.
  device()
    .utils.removeNotification(taskId)
    .catch(() => {});
  notificationsSeam.call.forgetReminder(taskId);
}

/** How many seconds before its time a reminder rings. */
export function notifyBeforeSeconds(): number {
  const minutes = Number(getState().settings?.defaultNotifyBefore);
  return minutes > 0 ? minutes * 60 : 0;
}

/** Sets the task's alarm on the device. It replaces any earlier alarm of the task. */
export function scheduleOnDevice(taskId: string, text: string, time: string): void {
  device()
    .utils.scheduleNotification(taskId, text, toIsoUtc(time) ?? time, notifyBeforeSeconds())
    .catch((error) => console.warn('[reminders] scheduling failed', error));
}

export function scheduleTaskNotification(taskId: string, text: string, time: string): void {
  (notificationsSeam.call.scheduleReminder ?? scheduleOnDevice)(taskId, text, time);
}
