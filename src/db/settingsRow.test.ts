import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { getAllTasksForExport, getSettingsForExport } from './exportRows';
import {
  DBGetTelemetryEnabled,
  DBUpdateComposerSlot,
  DBUpdateDefaultListId,
  DBUpdateNotifyPref,
  DBUpdateTelemetryEnabled,
  getLanguageSetting,
} from './settingsRow';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase();
});

test('a notification preference reaches only a column of its kind', async () => {
  const before = await db.row('settings', 1);
  await DBUpdateNotifyPref('notifyAssignmentsGrouped', true);
  await DBUpdateNotifyPref("language = 'x', hapticsEnabled", false);
  expect(await db.row('settings', 1)).toEqual(before);
  await DBUpdateNotifyPref('notifyShareInvites', false);
  expect((await db.row('settings', 1)).notifyShareInvites).toBe(0);
});

test('odd values are stored as the nearest sound ones', async () => {
  await DBUpdateComposerSlot('left', 'fly');
  await DBUpdateComposerSlot('elsewhere', 'camera');
  await DBUpdateDefaultListId('');
  expect(await db.row('settings', 1)).toMatchObject({
    composerSlotLeft: 'setReminder',
    composerSlotRight: 'camera',
    defaultListIdMobile: null,
  });
  await db.run("UPDATE settings SET language = ''");
  expect(getLanguageSetting()).toBeNull();
});

test('the consent is unset until the user has answered, and never again after', async () => {
  expect(await DBGetTelemetryEnabled()).toBeNull();
  await DBUpdateTelemetryEnabled(null);
  expect(await DBGetTelemetryEnabled()).toBe(false);
});

test('tasks are exported alive, with readable assignees and without attribution', async () => {
  await db.insert('tasks', { id: 'gone', deletedAt: '2026-03-01' });
  await db.insert('tasks', { id: 't', text: null, assigneeUserIds: '[broken', ownerId: 'o', pinned: 1 });
  const [task, ...others] = await getAllTasksForExport();
  expect(others).toEqual([]);
  expect(task).toMatchObject({ id: 't', text: '', assigneeUserIds: [], pinned: true, firstDueDate: null });
  expect(task).not.toHaveProperty('ownerId');
});

test('settings are exported with what was never answered left open, and without what belongs to the phone', async () => {
  await db.run("UPDATE settings SET composerSlotLeft = 'fly', dailyNotificationEnabled = 1");
  const settings = await getSettingsForExport();
  expect(settings).toMatchObject({
    composerSlotLeft: 'setReminder',
    dailyNotificationEnabled: true,
    hideCompletedMobile: false,
    telemetryEnabledMobile: null,
  });
  expect(settings).not.toHaveProperty('themeMode');
  await db.run('DELETE FROM settings');
  expect(await getSettingsForExport()).toBeNull();
});
