import type { AppSettings } from '../db/records';
import { device } from '../platform/device';

type DailySummary = Pick<AppSettings, 'dailyNotificationUuid' | 'dailyNotificationTime' | 'dailyNotificationEnabled'>;

export const NO_DAILY_SUMMARY: DailySummary = {
  dailyNotificationUuid: null,
  dailyNotificationTime: null,
  dailyNotificationEnabled: false,
};

const warn = (error: unknown) => console.warn('[dailySummary] not followed', error);

/**
 * Adjusts the device's daily notification to changed settings. It needs the old settings too, since the notification
 * can only be cancelled by the id that is stored in them.
 */
export function followDailySummary(before: DailySummary, after: DailySummary): void {
  const { utils } = device();
  const { dailyNotificationUuid: id, dailyNotificationTime: time, dailyNotificationEnabled: isOn } = after;
  const oldId = before.dailyNotificationEnabled ? before.dailyNotificationUuid : null;
  const isRinging = isOn && id && time;
  if (oldId && (!isRinging || oldId !== id)) utils.removeNotification(oldId).catch(warn);
  if (isRinging && (oldId !== id || before.dailyNotificationTime !== time))
    utils.scheduleDailyNotification(id, time).catch(warn);
}

/** Turns the stored time of the daily notification into a date, of which only the time of day counts. */
export function summaryMoment(time: string): Date {
  const minute = device().utils.dailyNotificationMinute?.(time);
  return minute === undefined ? new Date(time) : new Date(new Date().setHours(0, minute, 0, 0));
}
