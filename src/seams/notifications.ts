import type { Subscription } from '../platform/subscription';
import { seamOf } from './seam';

interface Notifications {
  // Reminders
  /**
   * Sets a reminder's alarm, remembers it for the feed of notifications, and asks for the permissions that it needs to
   * ring. While this is null, callers set only the alarm.
   */
  scheduleReminder: ((taskId: string, text: string, time: string) => void) | null;
  /** Call when a reminder is cancelled. Otherwise the feed of notifications would say later that it rang. */
  forgetReminder(taskId: string): void;
  reconcileReminders(trigger: string): Promise<unknown>;
  askForNotificationsInContext(): Promise<unknown>;

  // The feed of notifications
  startNotificationArrivals(): Subscription;
  refetchNotifications(): Promise<unknown>;
  refetchNotificationsSince(): Promise<unknown>;
  receiveNotification(item: unknown): void;
  receiveFeedEntry(item: unknown): void;
  clearNotifications(): void;
  flushFeedOutbox(): Promise<unknown>;
  clearFeedOutbox(): void;

  // Unseen items
  refetchUnseen(): Promise<unknown>;
  clearUnseenState(): void;
}

export const notificationsSeam = seamOf<Notifications>({
  scheduleReminder: null,
  forgetReminder() {},
  async reconcileReminders() {},
  async askForNotificationsInContext() {},
  startNotificationArrivals: () => ({ remove() {} }),
  async refetchNotifications() {},
  async refetchNotificationsSince() {},
  receiveNotification() {},
  receiveFeedEntry() {},
  clearNotifications() {},
  async flushFeedOutbox() {},
  clearFeedOutbox() {},
  async refetchUnseen() {},
  clearUnseenState() {},
});
