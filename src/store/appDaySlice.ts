import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { getTodayString } from '../lib/dates';

export interface AppDayState {
  /** The last day on which unfinished tasks were moved to today. */
  lastTolvoDate: string | null;
  /** The day that the interface treats as today. */
  todayDate: string;
  /** The day that the pager and the calendar show. */
  selectedDate: string;
  lastDailyMessageDate: string | null;
}

/** @offered */
export const appSlice = createSlice({
  name: 'app',
  initialState: (): AppDayState => {
    const today = getTodayString();
    return { lastTolvoDate: null, todayDate: today, selectedDate: today, lastDailyMessageDate: null };
  },
  reducers: {
    setLastTolvoDate(state, { payload }: PayloadAction<{ lastTolvoDate?: string }>) {
      state.lastTolvoDate = payload.lastTolvoDate ?? null;
    },
    setTodayDate(state, { payload }: PayloadAction<string>) {
      state.todayDate = payload;
    },
    setSelectedDate(state, { payload }: PayloadAction<string>) {
      state.selectedDate = payload;
    },
    setLastDailyMessageDate(state, { payload }: PayloadAction<string>) {
      state.lastDailyMessageDate = payload;
    },
  },
});

export const { setLastTolvoDate, setTodayDate, setSelectedDate, setLastDailyMessageDate } = appSlice.actions;

export default appSlice.reducer;
