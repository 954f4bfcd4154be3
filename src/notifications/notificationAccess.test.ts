import { beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';

type Access = typeof import('./notificationAccess');

let access: Access;
let shown: string[];

/** Starts the app anew, on a device with these overrides. */
async function startOn(overrides: Parameters<typeof nodeDevice>[0] = {}) {
  vi.resetModules();
  const device = nodeDevice(overrides);
  (await import('../platform/device')).provideDevice(device);
  (await import('../i18n/i18n')).initI18n('en');
  shown = [];
  (await import('../ui/toast'))._setActiveToastRef({ show: ({ title }: any) => `${shown.push(title)}` } as any);
  access = await import('./notificationAccess');
  return device;
}

const asked = (device: Awaited<ReturnType<typeof startOn>>) =>
  device.seen.calls.filter((call) => call === 'requestNotificationPermission').length;

beforeEach(() => void vi.spyOn(console, 'info').mockImplementation(() => {}));

test('who has not decided is asked once, whoever asks at the same time', async () => {
  const device = await startOn();
  device.act.setNotificationPermission('undetermined');
  const answers = [access.askForNotificationsInContext(), access.askForNotificationsInContext()];
  expect(await Promise.all(answers)).toEqual([true, true]);
  expect(await access.askForNotificationsInContext()).toBe(false);
  expect(asked(device)).toBe(1);
});

test('who never saw the question, or left it open, hears it again', async () => {
  const device = await startOn();
  device.act.setNotificationPermission('undetermined');
  const ask = vi.spyOn(device.utils, 'requestNotificationPermission').mockResolvedValueOnce(false);
  expect(await access.askForNotificationsInContext()).toBe(false);
  expect(await access.askForNotificationsInContext()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
});

test('who has refused is left in peace; what could not be read is asked for again', async () => {
  const device = await startOn();
  device.act.setNotificationPermission('broken' as never);
  expect(await access.askForNotificationsInContext()).toBe(false);
  device.act.setNotificationPermission('denied');
  expect(await access.askForNotificationsInContext()).toBe(false);
  device.act.setNotificationPermission('undetermined');
  expect(await access.askForNotificationsInContext()).toBe(false);
  expect(asked(device)).toBe(0);
});

const denied = async () => 'denied' as const;
const yes = async () => true;

test.each([
  {
    who: 'would be reminded late',
    alarms: { getExactAlarmAccess: denied, takeExactAlarmAsk: yes },
    told: 1,
  },
  { who: 'has heard of it', alarms: { getExactAlarmAccess: denied }, told: 0 },
  { who: 'is reminded in time', alarms: { takeExactAlarmAsk: yes }, told: 0 },
  { who: 'has a device without alarms', alarms: null, told: 0 },
])('the setting for exact alarms and a user who $who', async ({ alarms, told }) => {
  const device = await startOn({ alarms });
  expect(await access.askForExactAlarmsInContext()).toBe(told === 1);
  device.act.setNotificationPermission('denied');
  expect(await access.askForExactAlarmsInContext()).toBe(false);
  expect(shown).toHaveLength(told);
});
