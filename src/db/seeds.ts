import { getCurrentDateTimeString } from '../lib/dates';
import { newId } from '../lib/ids';
import { keysBetween } from '../lib/sortKeys';
import type { SqlStatement } from '../platform/sqlite';
import { fullRowInsert } from './fullRow';

// The rows with which a new database starts. They are not logged for the sync, since the service has defaults of its
// own.

export const SEEDED_LISTS = [
  { list: 'Work', translationKey: 'work' },
  { list: 'Personal', translationKey: 'personal' },
  { list: 'Groceries', translationKey: 'groceries' },
];
export const NEW_LIST_COLORS = ['#F27562', '#7BA5FF', '#FCBB2C'];
export const RESEEDED_LIST_COLORS = ['#DE6E58', '#6B8CEF', '#F2C14E'];

export const SEEDED_SCHEDULE_OPTIONS = [
  { text: 'In 15min', type: 'offset', offset: 900, time: null },
  { text: 'In 1h', type: 'offset', offset: 3600, time: null },
  { text: 'In 3h', type: 'offset', offset: 10_800, time: null },
  { text: '9 AM', type: 'atTime', offset: null, time: '09:00' },
  { text: '12 PM', type: 'atTime', offset: null, time: '12:00' },
  { text: '5 PM', type: 'atTime', offset: null, time: '17:00' },
  { text: '8 PM', type: 'atTime', offset: null, time: '20:00' },
];

/** Earlier versions seeded the presets under these ids, which the service does not accept. */
export const LEGACY_SCHEDULE_OPTION_IDS = ['70', '1', '2', '5', '6', '7', '8'];

export function seedSortKeys(count: number): string[] {
  return keysBetween(null, null, count);
}

function seedRows(table: string, rows: Array<Record<string, string | number | null>>): SqlStatement[] {
  const keys = seedSortKeys(rows.length);
  const sortKeyUpdatedAt = getCurrentDateTimeString();
  return rows.map((row, index) =>
    fullRowInsert(table, { id: newId(), ...row, sortKey: keys[index], sortKeyUpdatedAt }),
  );
}

export function listSeeds(colors: readonly string[]): SqlStatement[] {
  return seedRows(
    'lists',
    SEEDED_LISTS.map((list, index) => ({ ...list, color: colors[index], isDefault: 1 })),
  );
}

export function scheduleOptionSeeds(): SqlStatement[] {
  return seedRows('schedule_options', SEEDED_SCHEDULE_OPTIONS);
}

function nineToday(): string {
  const time = new Date();
  time.setHours(9, 0, 0, 0);
  return time.toISOString();
}

/** A new client id for the sync, and the default settings. */
export function installationSeeds({ hasCompletedOnboarding }: { hasCompletedOnboarding: boolean }): SqlStatement[] {
  return [
    fullRowInsert('sync_meta', { id: 1, clientId: newId(), lastSyncedCursor: null, initialUploadCompleted: 0 }),
    fullRowInsert('settings', {
      id: 1,
      firstDayOfTheWeek: 1,
      defaultNotifyBefore: 0,
      dailyNotificationUuid: newId(),
      dailyNotificationTime: nineToday(),
      dailyNotificationEnabled: 0,
      sortMode: 'manual',
      themeMode: 'system',
      language: null,
      hasCompletedOnboarding: hasCompletedOnboarding ? 1 : 0,
      dateHeaderFormat: 'monthDayCompact',
      soundEnabled: 1,
      hapticsEnabled: 1,
      calendarCollapsed: 1,
      newTaskPosition: 'top',
      // Set explicitly, since the column of a migrated table has another default than the store.
      separateNotes: 1,
    }),
  ];
}
