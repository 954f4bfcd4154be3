import { device } from '../platform/device';

const BADGE_DELAY_MS = 250;

let badgeTimer: ReturnType<typeof setTimeout> | null = null;
let unwatch: (taskId: string) => Promise<void> = async () => {};

const recountBadge = () => {
  badgeTimer = null;
  // The badge is right again after the next change; nobody needs to hear of this failure.
  device().utils.refreshAppBadge().catch(() => {});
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
  device().utils.removeNotification(taskId).catch(() => {});
  void unwatch(taskId);
}
