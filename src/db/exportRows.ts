import { readRows } from './bulkRead';
import { getDb } from './connection';
import type { AppSettings, List, Note, ScheduleOption, Task } from './records';
import {
  noteFromRow,
  OWN_NOTE_COLUMNS,
  OWN_TASK_COLUMNS,
  SCHEDULE_OPTION_COLUMNS,
  SETTINGS_COLUMNS,
  scheduleOptionsConverter,
  settingsConverter,
  tasksToFlatArray,
} from './rowConverters';

// The device's data for the bulk import, which uploads it when the user first signs in to an account.

export async function getAllTasksForExport(): Promise<Task[]> {
  const tasks = tasksToFlatArray(await readRows(OWN_TASK_COLUMNS, 'tasks WHERE deletedAt IS NULL'));
  for (const task of tasks) task.text ??= '';
  return tasks;
}

export type ExportedList = Pick<
  List,
  'id' | 'list' | 'color' | 'sortKey' | 'sortKeyUpdatedAt' | 'sortMode' | 'sortModeUpdatedAt'
> & { hiddenFromAll: boolean; isDefault: boolean };

export async function getAllListsForExport(): Promise<ExportedList[]> {
  const { rows } = await getDb().run(
    `SELECT id, list, color, sortKey, sortKeyUpdatedAt, sortMode, sortModeUpdatedAt, hiddenFromAll, isDefault
     FROM lists WHERE deletedAt IS NULL`,
  );
  return rows.map((row) => ({
    ...(row as ExportedList),
    hiddenFromAll: !!row.hiddenFromAll,
    isDefault: row.isDefault === 1,
  }));
}

export async function getAllScheduleOptionsForExport(): Promise<ScheduleOption[]> {
  return scheduleOptionsConverter(
    await getDb().run(`SELECT ${SCHEDULE_OPTION_COLUMNS.join(', ')} FROM schedule_options WHERE deletedAt IS NULL`),
  );
}

export async function getAllNotesForExport(): Promise<Note[]> {
  const { rows } = await readRows([...OWN_NOTE_COLUMNS, 'deletedAt'], 'notes WHERE deletedAt IS NULL');
  return rows.map(noteFromRow);
}

const EXPORTED_SETTINGS = [
  'firstDayOfTheWeek',
  'defaultNotifyBefore',
  'dailyNotificationUuid',
  'dailyNotificationTime',
  'dailyNotificationEnabled',
  'language',
  'dateHeaderFormat',
  'hideCompletedMobile',
  'composerSlotLeft',
  'composerSlotRight',
  'telemetryEnabledMobile',
] as const;

export type ExportedSettings = Pick<AppSettings, (typeof EXPORTED_SETTINGS)[number]>;

/**
 * @offered Null when there is no settings row. The first upload does not call this function: a fresh phone's defaults
 * would replace the account's settings. Settings that the user has changed are sent through the change log.
 */
export async function getSettingsForExport(): Promise<ExportedSettings | null> {
  const settings = await getDb().run(`SELECT ${SETTINGS_COLUMNS.join(', ')} FROM settings WHERE id = 1`);
  if (!settings.rows.length) return null;
  const all = settingsConverter(settings);
  return Object.fromEntries(EXPORTED_SETTINGS.map((field) => [field, all[field]])) as unknown as ExportedSettings;
}
