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
import { type Duty, dutiesOf, MEMORY_ONLY, type Sends } from './duties';
import { ANYONE } from './rights';
import { readsAsNumber, settingsSlice } from './settingsSlice';

type Field = keyof AppSettings;

/** Logs a changed setting. The change log itself ignores settings that belong to this device. */
function record(field: Field, value: unknown, tracked = true): void {
  logSettingsChange({ [field]: value });
  if (tracked) telemetry.track('settings.change', { key: field });
}

interface Offered {
  sends?: Sends;
  tracked?: boolean;
}

/** Stores a setting and logs the change. */
const writing = <F extends Field>(
  field: F,
  write: (value: NonNullable<AppSettings[F]>) => Promise<unknown>,
  { sends = 'push', tracked }: Offered = {},
): Duty<unknown> => ({
  rights: ANYONE,
  writes(_payload, _before, after) {
    const value = after.settings[field];
    void write(value as NonNullable<AppSettings[F]>);
    record(field, value, tracked);
  },
  sends,
});

const HERE: Offered = { sends: 'nothing' };

const whenNumber = (duty: Duty<unknown>): Duty<unknown> => ({
  ...duty,
  writes(payload, before, after) {
    if (readsAsNumber(payload)) duty.writes(payload, before, after);
  },
});

export const settingsDuties = dutiesOf(settingsSlice, {
  setFirstDayOfTheWeek: whenNumber(writing('firstDayOfTheWeek', DBUpdateFirstDayOfTheWeek)),
  setDefaultNotifyBefore: whenNumber(writing('defaultNotifyBefore', DBUpdateDefaultNotifyBefore)),
  setDailyNotificationEnabled: writing('dailyNotificationEnabled', updateDailyNotificationEnabled),
  setDailyNotificationTime: writing('dailyNotificationTime', DBUpdateDailyNotificationTime),
  setSortMode: writing('sortMode', DBUpdateSortMode, HERE),
  setThemeMode: writing('themeMode', DBUpdateThemeMode, HERE),
  setLanguage: writing('language', DBUpdateLanguage),
  completeOnboarding: { rights: ANYONE, writes: () => void DBUpdateHasCompletedOnboarding(true), sends: 'nothing' },
  resetOnboarding: { rights: ANYONE, writes: () => void DBResetOnboarding(), sends: 'nothing' },
  setDateHeaderFormat: writing('dateHeaderFormat', DBUpdateDateHeaderFormat),
  setSoundEnabled: writing('soundEnabled', DBUpdateSoundEnabled, HERE),
  setHapticsEnabled: writing('hapticsEnabled', DBUpdateHapticsEnabled, HERE),
  setCalendarCollapsed: writing('calendarCollapsed', DBUpdateCalendarCollapsed, { ...HERE, tracked: false }),
  setNewTaskPosition: writing('newTaskPosition', DBUpdateNewTaskPosition, HERE),
  setComposerSlot: {
    rights: ANYONE,
    writes({ side }, _before, after) {
      if (side !== 'left' && side !== 'right') return;
      const field = side === 'left' ? 'composerSlotLeft' : 'composerSlotRight';
      void DBUpdateComposerSlot(side, after.settings[field]);
      record(field, after.settings[field]);
    },
    sends: 'waits',
  },
  setSeparateNotes: writing('separateNotes', DBUpdateSeparateNotes, HERE),
  setEditOnTap: writing('editOnTap', DBUpdateEditOnTap, HERE),
  setShowTrailingDays: writing('showTrailingDays', DBUpdateShowTrailingDays, HERE),
  setHighlightTrailing: writing('highlightTrailing', DBUpdateHighlightTrailing, HERE),
  setShortListNames: writing('shortListNames', DBUpdateShortListNames, HERE),
  setDefaultListId: writing('defaultListIdMobile', DBUpdateDefaultListId, { sends: 'waits' }),
  setHideCompleted: writing('hideCompletedMobile', DBUpdateHideCompleted),
  setTelemetryEnabled: writing('telemetryEnabledMobile', DBUpdateTelemetryEnabled, { sends: 'waits', tracked: false }),
  setNotifyPref: {
    rights: ANYONE,
    writes({ field }, _before, after) {
      if (!isNotifyPrefField(field)) return;
      void DBUpdateNotifyPref(field, !!after.settings[field]);
      record(field, after.settings[field]);
    },
    sends: 'push',
  },
  setAssignmentsGrouped: writing('notifyAssignmentsGrouped', DBUpdateAssignmentsGrouped),
  setAll: MEMORY_ONLY,
  replaceAll: MEMORY_ONLY,
});
