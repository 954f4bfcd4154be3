import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { DEFAULT_SLOT_LEFT, DEFAULT_SLOT_RIGHT, normalizeSlotAction } from '../db/composerSlots';
import { isNotifyPrefField } from '../db/notifyPrefs';
import type { AppSettings, ThemeMode } from '../db/records';

const initialState: AppSettings = {
  firstDayOfTheWeek: 1,
  defaultNotifyBefore: 0,
  dailyNotificationUuid: null,
  dailyNotificationTime: null,
  dailyNotificationEnabled: false,
  sortMode: 'manual',
  themeMode: 'system',
  language: null,
  hasCompletedOnboarding: false,
  dateHeaderFormat: 'monthDayCompact',
  soundEnabled: true,
  hapticsEnabled: true,
  calendarCollapsed: true,
  newTaskPosition: 'top',
  composerSlotLeft: DEFAULT_SLOT_LEFT,
  composerSlotRight: DEFAULT_SLOT_RIGHT,
  separateNotes: true,
  editOnTap: false,
  showTrailingDays: false,
  highlightTrailing: false,
  shortListNames: false,
  defaultListIdMobile: null,
  hideCompletedMobile: false,
  telemetryEnabledMobile: null,
  notifyAssignments: null,
  notifyShareInvites: null,
  notifyAssignmentsGrouped: null,
};

/** Settings that are never synced: the store has their latest values, so a reload from the database skips them. */
const KEPT_IN_MEMORY = [
  'themeMode',
  'newTaskPosition',
  'separateNotes',
  'editOnTap',
  'showTrailingDays',
  'highlightTrailing',
  'shortListNames',
] as const;

export const readsAsNumber = (value: unknown) => value !== '' && value != null && !Number.isNaN(Number(value));

/** A reducer that stores its payload in one field. */
const stores =
  <Field extends keyof AppSettings>(field: Field) =>
  (state: AppSettings, { payload }: PayloadAction<AppSettings[Field]>) => {
    state[field] = payload;
  };

type FlagField = {
  [Field in keyof AppSettings]-?: boolean extends AppSettings[Field] ? Field : never;
}[keyof AppSettings];

/** A reducer that stores its payload as true or false. */
const storesFlag =
  (field: FlagField) =>
  (state: AppSettings, { payload }: PayloadAction<unknown>) => {
    state[field] = !!payload;
  };

export const settingsSlice = createSlice({
  name: 'settings',
  initialState,
  reducers: {
    setFirstDayOfTheWeek(state, { payload }: PayloadAction<number>) {
      if (readsAsNumber(payload)) state.firstDayOfTheWeek = payload;
    },
    setDefaultNotifyBefore(state, { payload }: PayloadAction<number>) {
      if (readsAsNumber(payload)) state.defaultNotifyBefore = payload;
    },
    setDailyNotificationEnabled: stores('dailyNotificationEnabled'),
    setDailyNotificationTime: stores('dailyNotificationTime'),
    setSortMode: stores('sortMode'),
    setThemeMode(state, { payload }: PayloadAction<ThemeMode>) {
      state.themeMode = payload;
    },
    setLanguage: stores('language'),
    completeOnboarding(state) {
      state.hasCompletedOnboarding = true;
    },
    resetOnboarding(state) {
      state.hasCompletedOnboarding = false;
    },
    setDateHeaderFormat: stores('dateHeaderFormat'),
    setSoundEnabled: stores('soundEnabled'),
    setHapticsEnabled: stores('hapticsEnabled'),
    setCalendarCollapsed: stores('calendarCollapsed'),
    setNewTaskPosition(state, { payload }: PayloadAction<string>) {
      state.newTaskPosition = payload === 'bottom' ? 'bottom' : 'top';
    },
    setComposerSlot(state, { payload }: PayloadAction<{ side: string; action: string }>) {
      if (payload.side === 'left') state.composerSlotLeft = normalizeSlotAction(payload.action, DEFAULT_SLOT_LEFT);
      if (payload.side === 'right') state.composerSlotRight = normalizeSlotAction(payload.action, DEFAULT_SLOT_RIGHT);
    },
    setSeparateNotes: storesFlag('separateNotes'),
    setEditOnTap: storesFlag('editOnTap'),
    setShowTrailingDays: storesFlag('showTrailingDays'),
    setHighlightTrailing: storesFlag('highlightTrailing'),
    setShortListNames: storesFlag('shortListNames'),
    setDefaultListId(state, { payload }: PayloadAction<string | null>) {
      state.defaultListIdMobile = payload || null;
    },
    setHideCompleted: storesFlag('hideCompletedMobile'),
    setTelemetryEnabled: storesFlag('telemetryEnabledMobile'),
    setNotifyPref(state, { payload }: PayloadAction<{ field: string; enabled: boolean }>) {
      if (isNotifyPrefField(payload.field)) state[payload.field] = !!payload.enabled;
    },
    setAssignmentsGrouped: storesFlag('notifyAssignmentsGrouped'),
    /** Updates the settings in the store from the database. Those in `KEPT_IN_MEMORY` stay. */
    setAll(state, { payload }: PayloadAction<Partial<AppSettings> | undefined>) {
      const kept = Object.fromEntries(KEPT_IN_MEMORY.map((field) => [field, state[field]]));
      Object.assign(state, payload, kept);
    },
    /** Replaces all settings in the store, even those in `KEPT_IN_MEMORY`. For a database that was emptied. */
    replaceAll(state, { payload }: PayloadAction<AppSettings>) {
      Object.assign(state, payload);
    },
  },
});

export const {
  setFirstDayOfTheWeek,
  setDefaultNotifyBefore,
  setDailyNotificationEnabled,
  setDailyNotificationTime,
  setSortMode,
  setThemeMode,
  setLanguage,
  completeOnboarding,
  resetOnboarding,
  setDateHeaderFormat,
  setSoundEnabled,
  setHapticsEnabled,
  setCalendarCollapsed,
  setNewTaskPosition,
  setComposerSlot,
  setSeparateNotes,
  setEditOnTap,
  setShowTrailingDays,
  setHighlightTrailing,
  setShortListNames,
  setDefaultListId,
  setHideCompleted,
  setTelemetryEnabled,
  setNotifyPref,
  setAssignmentsGrouped,
  setAll,
  replaceAll,
} = settingsSlice.actions;

export default settingsSlice.reducer;
