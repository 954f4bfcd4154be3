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
 * Takes the device's daily summary from one state of the settings to the next. It is known by an id among them: once that
 * has been replaced, nobody could cancel the old one any more.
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

/** A moment of today at the summary's hour. */
export function summaryMoment(time: string): Date {
  const minute = device().utils.dailyNotificationMinute?.(time);
  return minute === undefined ? new Date(time) : new Date(new Date().setHours(0, minute, 0, 0));
}
