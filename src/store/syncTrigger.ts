import type { Middleware, UnknownAction } from '@reduxjs/toolkit';
import type { RootState } from './state';

const SCHEDULES_PUSH = new Set([
  'tasks/addTask',
  'tasks/removeTask',
  'tasks/restoreTask',
  'tasks/updateTask',
  'tasks/setTaskCompleted',
  'tasks/setTaskPinned',
  'tasks/setTaskSortKey',
  'tasks/setTaskAssignees',
  'tasks/setTaskList',
  'lists/addList',
  'lists/updateList',
  'lists/deleteList',
  'lists/restoreList',
  'lists/moveList',
  'lists/setListSortMode',
  'schedule/addScheduleOption',
  'schedule/updateScheduleOption',
  'schedule/deleteScheduleOption',
  'schedule/moveScheduleOption',
  'notes/addNote',
  'notes/updateNote',
  'notes/updateNoteTitle',
  'notes/updateNoteBody',
  'notes/moveNote',
  'notes/setNoteSortKey',
  'notes/setNotePinned',
  'notes/setNoteArchived',
  'notes/removeNote',
  'notes/restoreNote',
  'bookmarks/addBookmark',
  'bookmarks/updateBookmark',
  'bookmarks/setBookmarkSortKey',
  'bookmarks/removeBookmark',
  'settings/setFirstDayOfTheWeek',
  'settings/setDefaultNotifyBefore',
  'settings/setDailyNotificationEnabled',
  'settings/setDailyNotificationTime',
  'settings/setLanguage',
  'settings/setDateHeaderFormat',
  'settings/setHideCompleted',
  'settings/setNotifyPref',
  'settings/setAssignmentsGrouped',
]);

const WRITES_LIST_PREF = new Set(['lists/setListUserSortKey', 'lists/setListUserPrefs']);

interface SyncStarts {
  schedulePush(): void;
  /** Starts the pusher of the user's own list preferences. */
  noteLocalListPrefWrite(): void;
}

let starts: SyncStarts = { schedulePush: () => {}, noteLocalListPrefWrite: () => {} };

export function onLocalChange(handlers: SyncStarts): void {
  starts = handlers;
}

/** Looks at an action after the reducers have run, so that what a push is meant to send has been written. */
export const syncMiddleware: Middleware<object, RootState> = () => (next) => (action) => {
  const result = next(action);
  const { type, payload } = action as UnknownAction & { payload?: { logReorder?: boolean } };
  if (type === 'tasks/setTasksForDate') {
    console.info('[syncMiddleware] setTasksForDate logReorder=', payload?.logReorder);
    if (payload?.logReorder) starts.schedulePush();
  } else if (WRITES_LIST_PREF.has(type)) starts.noteLocalListPrefWrite();
  else if (SCHEDULES_PUSH.has(type)) starts.schedulePush();
  return result;
};
