import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { ScheduleOption } from '../db/records';
import { stampAfter } from '../db/values';
import { newId } from '../lib/ids';
import { keysBetween } from '../lib/sortKeys';
import { bySortKey } from './dayBuckets';

export interface ScheduleState {
  /** The reminder presets in display order. */
  scheduleOptions: ScheduleOption[];
}

const DEFAULT_PRESETS: Array<Pick<ScheduleOption, 'text' | 'type' | 'offset' | 'time'>> = [
  { text: 'In 15min', type: 'offset', offset: 900 },
  { text: 'In 1h', type: 'offset', offset: 3600 },
  { text: 'In 3h', type: 'offset', offset: 10800 },
  { text: '9 AM', type: 'atTime', time: '09:00' },
  { text: '12 PM', type: 'atTime', time: '12:00' },
  { text: '5 PM', type: 'atTime', time: '17:00' },
  { text: '8 PM', type: 'atTime', time: '20:00' },
];

/** The reminder presets of a store that was created without data from the database. */
function defaultPresets(): ScheduleOption[] {
  const keys = keysBetween(null, null, DEFAULT_PRESETS.length);
  return DEFAULT_PRESETS.map((preset, index) => ({
    id: newId(),
    ...preset,
    sortKey: keys[index],
    sortKeyUpdatedAt: null,
  }));
}

export const schedule = createSlice({
  name: 'schedule',
  initialState: (): ScheduleState => ({ scheduleOptions: defaultPresets() }),
  reducers: {
    setScheduleOptions(state, { payload }: PayloadAction<ScheduleOption[]>) {
      state.scheduleOptions = payload;
    },
    addScheduleOption(state, { payload }: PayloadAction<ScheduleOption>) {
      state.scheduleOptions.push(payload);
    },
    updateScheduleOption(state, { payload }: PayloadAction<Partial<ScheduleOption> & { id: string }>) {
      const option = state.scheduleOptions.find(({ id }) => id === payload.id);
      if (option) Object.assign(option, payload);
    },
    deleteScheduleOption(state, { payload }: PayloadAction<string>) {
      state.scheduleOptions = state.scheduleOptions.filter(({ id }) => id !== payload);
    },
    moveScheduleOption(state, { payload }: PayloadAction<{ id: string; sortKey: string; stampedAt: string }>) {
      const option = state.scheduleOptions.find(({ id }) => id === payload.id);
      if (!option) return;

      option.sortKey = payload.sortKey;
      option.sortKeyUpdatedAt = stampAfter(option.sortKeyUpdatedAt, payload.stampedAt);
      state.scheduleOptions.sort(bySortKey);
    },
  },
});

export const { setScheduleOptions, addScheduleOption, updateScheduleOption, deleteScheduleOption, moveScheduleOption } =
  schedule.actions;

export default schedule.reducer;
