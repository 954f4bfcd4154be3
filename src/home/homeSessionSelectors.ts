import { composerSessionOf, draftSessionOf, leadsBackToToday } from '../store/sessionSelectors';
import type { RootState } from '../store/state';

export const selectComposerSession = (state: RootState) => composerSessionOf(state.nonPersistent);
export const selectDockSession = (state: RootState) => draftSessionOf(state.nonPersistent);
export const selectCalendarBlocked = (state: RootState) =>
  selectComposerSession(state) && !state.nonPersistent.calendarPickMode;

export const selectTodayButtonShows = (state: RootState) =>
  !selectComposerSession(state) && leadsBackToToday(state, state.app.selectedDate);
