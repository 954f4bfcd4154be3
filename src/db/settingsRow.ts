import type { SqlValue } from '../platform/sqlite';
import { DEFAULT_SLOT_LEFT, DEFAULT_SLOT_RIGHT, normalizeSlotAction } from './composerSlots';
import { getDb } from './connection';
import { isNotifyPrefField } from './notifyPrefs';
import { submitWrite } from './queue';
import type { AppSettings } from './records';
import { yesNoOrUnset } from './rowConverters';

// One function for each setting. It writes the setting's column in the only row of the `settings` table.

type Flag = boolean | null | undefined;

async function setColumn(column: keyof AppSettings, value: SqlValue): Promise<void> {
  await submitWrite(`UPDATE settings SET ${column} = ? WHERE id = 1`, [value]);
}

const textOrNumber = (column: keyof AppSettings) => (value: SqlValue) => setColumn(column, value);
const flag = (column: keyof AppSettings) => (on: Flag) => setColumn(column, on ? 1 : 0);

export const DBUpdateFirstDayOfTheWeek = textOrNumber('firstDayOfTheWeek');
export const DBUpdateDefaultNotifyBefore = textOrNumber('defaultNotifyBefore');
export const DBUpdateSortMode = textOrNumber('sortMode');
export const DBUpdateThemeMode = textOrNumber('themeMode');
export const DBUpdateLanguage = textOrNumber('language');
export const DBUpdateDateHeaderFormat = textOrNumber('dateHeaderFormat');
export const DBUpdateDailyNotificationTime = textOrNumber('dailyNotificationTime');
export const DBUpdateLastKeyboardHeight = textOrNumber('lastKeyboardHeight');

export const updateDailyNotificationEnabled = flag('dailyNotificationEnabled');
export const DBUpdateHasCompletedOnboarding = flag('hasCompletedOnboarding');
export const DBUpdateSoundEnabled = flag('soundEnabled');
export const DBUpdateHapticsEnabled = flag('hapticsEnabled');
export const DBUpdateCalendarCollapsed = flag('calendarCollapsed');
export const DBUpdateSeparateNotes = flag('separateNotes');
export const DBUpdateEditOnTap = flag('editOnTap');
export const DBUpdateShowTrailingDays = flag('showTrailingDays');
export const DBUpdateHighlightTrailing = flag('highlightTrailing');
export const DBUpdateShortListNames = flag('shortListNames');
export const DBUpdateHideCompleted = flag('hideCompletedMobile');
export const DBUpdateTelemetryEnabled = flag('telemetryEnabledMobile');
export const DBUpdateAssignmentsGrouped = flag('notifyAssignmentsGrouped');

export function DBResetOnboarding(): Promise<void> {
  return DBUpdateHasCompletedOnboarding(false);
}

export function DBUpdateNewTaskPosition(position: string): Promise<void> {
  return setColumn('newTaskPosition', position === 'bottom' ? 'bottom' : 'top');
}

export function DBUpdateDefaultListId(id: string | null): Promise<void> {
  return setColumn('defaultListIdMobile', id || null);
}

export function DBUpdateComposerSlot(side: string, action: string): Promise<void> {
  return side === 'left'
    ? setColumn('composerSlotLeft', normalizeSlotAction(action, DEFAULT_SLOT_LEFT))
    : setColumn('composerSlotRight', normalizeSlotAction(action, DEFAULT_SLOT_RIGHT));
}

/** The field's name becomes part of the SQL statement, so unknown names are ignored. */
export async function DBUpdateNotifyPref(field: string, on: Flag): Promise<void> {
  if (isNotifyPrefField(field)) await setColumn(field as keyof AppSettings, on ? 1 : 0);
}

/**
 * Reads the database synchronously, because the first texts on the screen need the language. Null means the device's
 * language.
 */
export function getLanguageSetting(): string | null {
  try {
    return getDb().runSync('SELECT language FROM settings WHERE id = 1').rows[0]?.language || null;
  } catch (error) {
    console.error('[database][getLanguageSetting] error', error);
    return null;
  }
}

/** Whether the user shares diagnostics; null when the user was never asked. */
export async function DBGetTelemetryEnabled(): Promise<boolean | null> {
  const { rows } = await getDb().run('SELECT telemetryEnabledMobile FROM settings WHERE id = 1');
  return yesNoOrUnset(rows[0]?.telemetryEnabledMobile ?? null);
}
