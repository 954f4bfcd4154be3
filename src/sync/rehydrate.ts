import type { setAttachments } from '../attachments/attachmentsSlice';
import { getPreloadedValuesFromDatabase } from '../db/preload';
import { acceptWrites, isEmptied } from '../db/queue';
import { changeLanguage } from '../i18n/i18n';
import { keyed } from '../lib/keyed';
import { dayListSeam, type RehydratedState } from '../seams/dayList';
import { setAllBookmarks } from '../store/bookmarksSlice';
import { findEditedRow, followStoredRow } from '../store/editedRow';
import { setLists } from '../store/listsSlice';
import { setAllNotes } from '../store/notesSlice';
import refs from '../store/refManager';
import { refreshAppBadge } from '../store/reminders';
import { setScheduleOptions } from '../store/scheduleSlice';
import { setAll, startAnew } from '../store/settingsSlice';
import type { RootState, TolvoStore } from '../store/state';
import { setAllTasks } from '../store/tasksSlice';
import { followDailySummary } from './dailySummary';
import type { SyncSummary } from './syncRun';
import { keepUnchanged, keepUnchangedRows } from './unchangedRows';

const SLICES = ['tasks', 'lists', 'schedule', 'settings', 'notes', 'bookmarks', 'attachments'] as const;

/** Whether the user or another pass changed what a reload is about to replace. */
export function rehydratedSlicesMoved(before: RootState, after: RootState): boolean {
  return SLICES.some((slice) => before[slice] !== after[slice]);
}

const MAX_READS = 5;

/** Reads again when the store moved during the read: the old rows would take the user's edit off the screen. */
async function readStable(store: TolvoStore): Promise<RehydratedState> {
  for (let reads = 1; ; reads++) {
    const before = store.getState();
    const data = await getPreloadedValuesFromDatabase();
    if (reads === MAX_READS || !rehydratedSlicesMoved(before, store.getState())) return data;
  }
}

function dispatchRehydrate({ dispatch, getState }: TolvoStore, data: RehydratedState): void {
  const before = getState();
  if (data.tasks) {
    refs.previousSortOrders = keyed();
    refs.initiallyCompletedTasks = keyed();
    dispatch(setAllTasks({ tasks: keepUnchangedRows(before.tasks.tasks, data.tasks.tasks) }));
    refreshAppBadge();
  }
  if (data.lists) dispatch(setLists(keepUnchanged(before.lists.lists, data.lists.lists)));
  if (data.schedule)
    dispatch(setScheduleOptions(keepUnchanged(before.schedule.scheduleOptions, data.schedule.scheduleOptions)));
  if (data.settings) {
    // Chosen on another phone. The names of days must have changed before the screens draw the new settings.
    const { language } = data.settings;
    if (language !== before.settings.language) changeLanguage(language);
    dispatch(isEmptied() ? startAnew(data.settings) : setAll(data.settings));
    followDailySummary(before.settings, getState().settings);
  }
  if (data.notes) dispatch(setAllNotes({ notes: keepUnchangedRows(before.notes.notes, data.notes.notes) }));
  if (data.bookmarks)
    dispatch(setAllBookmarks({ bookmarks: keepUnchangedRows(before.bookmarks.bookmarks, data.bookmarks.bookmarks) }));
  if (data.attachments)
    dispatch({
      type: 'attachments/setAttachments',
      payload: Object.values(data.attachments.byTaskId).flat(),
    } satisfies ReturnType<typeof setAttachments>);
}

/** Replaces the store's synced slices with what the database holds. With `arrivals` the day list shows what changed. */
export async function rehydrateFromDatabase(store: TolvoStore, options: { arrivals?: boolean } = {}): Promise<void> {
  const read = () => readStable(store);
  const { data, settle } = options.arrivals
    ? await dayListSeam.call.animateArrivals(store, read)
    : { data: await read(), settle: () => {} };
  let completed = false;
  try {
    const edited = findEditedRow(store.getState());
    dispatchRehydrate(store, data);
    followStoredRow(store, edited);
    completed = true;
  } finally {
    settle(completed);
    // After a wipe the store has left the old user's data behind only when the emptied database could be read.
    if (data.tasks) acceptWrites();
  }
}

/** Whether a sync left the store's copy as good as the database's. */
export function isCleanSummary(summary: SyncSummary): boolean {
  const { pulledChanges, pushConflicts, pushRejected } = summary;
  return (
    !pulledChanges &&
    !pushConflicts &&
    !pushRejected &&
    !summary.healsRan &&
    !summary.fullRepull &&
    !summary.externalCursorAdvance &&
    !summary.afterFailedSync
  );
}
