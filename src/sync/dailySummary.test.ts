import { beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { getDb } from '../db/connection';
import { setDailyNotificationEnabled, setDailyNotificationTime } from '../store/settingsSlice';
import { wipeLocalUserData } from './localWipe';
import { rehydrateFromDatabase } from './rehydrate';

let app: TestApp;
const ringingId = () => app.device.alarmList.dailySlot()?.id ?? null;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  app = await openTestApp();
  app.dispatch(setDailyNotificationEnabled(true));
  app.dispatch(setDailyNotificationTime('2026-12-22T07:00:00.000Z'));
  const { dailyNotificationUuid: id, dailyNotificationTime: time } = app.getState().settings;
  await app.device.utils.scheduleDailyNotification(id!, time!);
});

test('the daily summary ends with the sign-out, before its id is lost', async () => {
  const { removeNotification } = app.device.utils;
  const idsAtRemoval: unknown[] = [];
  app.device.utils.removeNotification = async (id) => {
    idsAtRemoval.push(getDb().runSync('SELECT dailyNotificationUuid AS id FROM settings').rows[0].id === id);
    await removeNotification(id);
  };
  await wipeLocalUserData();
  expect(idsAtRemoval[0]).toBe(true);
  expect(ringingId()).toBeNull();
});

test('it goes on when the phone could not be emptied', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 500 });
  await getDb().run("CREATE TRIGGER stuck BEFORE DELETE ON settings BEGIN SELECT RAISE(ABORT, 'stuck'); END");
  await expect(wipeLocalUserData()).rejects.toMatchObject({ code: 'LOCAL_WIPE_FAILED' });
  expect(ringingId()).toBe(app.getState().settings.dailyNotificationUuid);
  vi.useRealTimers();
});

test.each([
  { change: "dailyNotificationUuid = 'theirs'", rings: 'theirs' },
  { change: 'dailyNotificationEnabled = 0', rings: null },
])('it follows what a pull brought: $change', async ({ change, rings }) => {
  await app.rows(`UPDATE settings SET ${change}`);
  await rehydrateFromDatabase(app.store);
  expect(ringingId()).toBe(rings);
});
