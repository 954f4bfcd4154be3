import { logSettingsChange } from '../db/changeLog';
import { isNotifyPrefField } from '../db/notifyPrefs';
import type { AppSettings } from '../db/records';
import {
  DBResetOnboarding,
  DBUpdateAssignmentsGrouped,
  DBUpdateCalendarCollapsed,
  DBUpdateComposerSlot,
  DBUpdateDailyNotificationTime,
  DBUpdateDateHeaderFormat,
  DBUpdateDefaultListId,
  DBUpdateDefaultNotifyBefore,
  DBUpdateEditOnTap,
  DBUpdateFirstDayOfTheWeek,
  DBUpdateHapticsEnabled,
  DBUpdateHasCompletedOnboarding,
  DBUpdateHideCompleted,
  DBUpdateHighlightTrailing,
  DBUpdateLanguage,
  DBUpdateNewTaskPosition,
  DBUpdateNotifyPref,
  DBUpdateSeparateNotes,
  DBUpdateShortListNames,
  DBUpdateShowTrailingDays,
  DBUpdateSortMode,
  DBUpdateSoundEnabled,
  DBUpdateTelemetryEnabled,
  DBUpdateThemeMode,
  updateDailyNotificationEnabled,
} from '../db/settingsRow';
import { telemetry } from '../telemetry/telemetry';
import type { Plan, Plans } from './plans';
import {
  completeOnboarding,
  readsAsNumber,
  resetOnboarding,
  setAssignmentsGrouped,
  setCalendarCollapsed,
  setComposerSlot,
  setDailyNotificationEnabled,
  setDailyNotificationTime,
  setDateHeaderFormat,
  setDefaultListId,
  setDefaultNotifyBefore,
  setEditOnTap,
  setFirstDayOfTheWeek,
  setHapticsEnabled,
  setHideCompleted,
  setHighlightTrailing,
  setLanguage,
  setNewTaskPosition,
  setNotifyPref,
  setSeparateNotes,
  setShortListNames,
  setShowTrailingDays,
  setSortMode,
  setSoundEnabled,
  setTelemetryEnabled,
  setThemeMode,
} from './settingsSlice';

type Field = keyof AppSettings;

/** The log drops the settings that belong to this device, so each change is simply offered to it. */
function record(field: Field, value: unknown, tracked = true): void {
  logSettingsChange({ [field]: value });
  if (tracked) telemetry.track('settings.change', { key: field });
}

const writing =
  <F extends Field>(field: F, write: (value: NonNullable<AppSettings[F]>) => Promise<unknown>, tracked = true): Plan =>
  (_payload, _before, after) => {
    const value = after.settings[field];
    void write(value as NonNullable<AppSettings[F]>);
    record(field, value, tracked);
  };

const whenNumber =
  (plan: Plan): Plan =>
  (payload, before, after) => {
    if (readsAsNumber(payload)) plan(payload, before, after);
  };

export const settingsPlans: Plans = {
  [setFirstDayOfTheWeek.type]: whenNumber(writing('firstDayOfTheWeek', DBUpdateFirstDayOfTheWeek)),
  [setDefaultNotifyBefore.type]: whenNumber(writing('defaultNotifyBefore', DBUpdateDefaultNotifyBefore)),
  [setDailyNotificationEnabled.type]: writing('dailyNotificationEnabled', updateDailyNotificationEnabled),
  [setDailyNotificationTime.type]: writing('dailyNotificationTime', DBUpdateDailyNotificationTime),
  [setSortMode.type]: writing('sortMode', DBUpdateSortMode),
  [setThemeMode.type]: writing('themeMode', DBUpdateThemeMode),
  [setLanguage.type]: writing('language', DBUpdateLanguage),
  [completeOnboarding.type]: () => void DBUpdateHasCompletedOnboarding(true),
  [resetOnboarding.type]: () => void DBResetOnboarding(),
  [setDateHeaderFormat.type]: writing('dateHeaderFormat', DBUpdateDateHeaderFormat),
  [setSoundEnabled.type]: writing('soundEnabled', DBUpdateSoundEnabled),
  [setHapticsEnabled.type]: writing('hapticsEnabled', DBUpdateHapticsEnabled),
  [setCalendarCollapsed.type]: writing('calendarCollapsed', DBUpdateCalendarCollapsed, false),
  [setNewTaskPosition.type]: writing('newTaskPosition', DBUpdateNewTaskPosition),
  [setComposerSlot.type]: ({ side }: { side: string }, _before, after) => {
    if (side !== 'left' && side !== 'right') return;
    const field = side === 'left' ? 'composerSlotLeft' : 'composerSlotRight';
    void DBUpdateComposerSlot(side, after.settings[field]);
    record(field, after.settings[field]);
  },
  [setSeparateNotes.type]: writing('separateNotes', DBUpdateSeparateNotes),
  [setEditOnTap.type]: writing('editOnTap', DBUpdateEditOnTap),
  [setShowTrailingDays.type]: writing('showTrailingDays', DBUpdateShowTrailingDays),
  [setHighlightTrailing.type]: writing('highlightTrailing', DBUpdateHighlightTrailing),
  [setShortListNames.type]: writing('shortListNames', DBUpdateShortListNames),
  [setDefaultListId.type]: writing('defaultListIdMobile', DBUpdateDefaultListId),
  [setHideCompleted.type]: writing('hideCompletedMobile', DBUpdateHideCompleted),
  [setTelemetryEnabled.type]: writing('telemetryEnabledMobile', DBUpdateTelemetryEnabled, false),
  [setNotifyPref.type]: ({ field }: { field: string }, _before, after) => {
    if (!isNotifyPrefField(field)) return;
    void DBUpdateNotifyPref(field, !!after.settings[field]);
    record(field, after.settings[field]);
  },
  [setAssignmentsGrouped.type]: writing('notifyAssignmentsGrouped', DBUpdateAssignmentsGrouped),
};
