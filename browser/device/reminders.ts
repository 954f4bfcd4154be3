import i18n from '../../src/i18n/i18n';
import type { NativeTolvoUtils } from '../../src/platform/utils';
import { AlarmList } from './alarmList';
import { eachMinute } from './minuteClock';
import { type Notice, notificationPermission, requestNotificationPermission } from './notices';
import { openTasksToday, readDailySetting } from './today';

type ReminderCalls = Pick<
  NativeTolvoUtils,
  | 'scheduleNotification'
  | 'removeNotification'
  | 'getPendingReminders'
  | 'scheduleDailyNotification'
  | 'refreshDailyNotification'
  | 'getNotificationPermission'
  | 'requestNotificationPermission'
>;

const timeOfDay = (time: number) => new Date(time).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });

/** Alarms ring while the page lives; those missed since are rung at the next start. */
export function createReminders(show: (notice: Notice) => void): ReminderCalls & { startRinging(): void } {
  const alarms = new AlarmList(localStorage);
  let ringing = false;

  const ringDaily = (now: Date) => {
    if (!alarms.takeDaily(now)) return;
    const tasks = openTasksToday();
    if (!tasks.length || !readDailySetting().enabled) return;
    show({
      id: 'daily',
      title: i18n.t('summaryCard.tasksToday', { count: tasks.length }),
      body: tasks.join(', '),
      link: 'tolvo://today',
    });
  };

  const ring = () => {
    if (!ringing) return;
    const now = new Date();
    for (const { id, text, time } of alarms.takeRinging(now)) {
      show({ id, title: text, body: timeOfDay(Date.parse(time)), link: `tolvo://task/${id}` });
    }
    ringDaily(now);
  };

  return {
    /** To be called when the database can be read. */
    startRinging: () => {
      if (ringing) return;
      ringing = true;
      eachMinute(ring);
    },
    scheduleNotification: async (id, text, time, offsetSec) => {
      alarms.set({ id, text, time, offsetSec }, Date.now());
      ring();
    },
    removeNotification: async (id) => {
      alarms.remove(id);
      if (ringing && id === readDailySetting().id) alarms.clearDaily();
    },
    getPendingReminders: async () => {
      // What has rung is no longer pending, even if the minute's tick is still to come.
      ring();
      return JSON.stringify(alarms.pending().map(({ id, time, offsetSec }) => ({ id, time, offsetSec })));
    },
    scheduleDailyNotification: async (id, time) => alarms.setDaily(id, time, new Date()),
    refreshDailyNotification: async () => {
      const { enabled, id, time } = readDailySetting();
      if (enabled && time) alarms.setDaily(id, time, new Date());
      else alarms.clearDaily();
    },
    getNotificationPermission: async () => notificationPermission(),
    requestNotificationPermission,
  };
}
