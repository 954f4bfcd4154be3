import type { CommittedRef } from '../composer/actionHandlers';
import { normalizeAssigneeIds } from '../db/assignees';
import { returnToOwnDay } from '../lists/presetPick';
import { sessionItem, takeBackMove } from '../store/editedRow';
import {
  type CalendarPickOriginal,
  requestActionMenuPane,
  setActionMenuPane,
  setCalendarPickMode,
  setTempTaskProps,
  type TempTask,
} from '../store/sessionSlice';
import { dropSheetBodyHold } from '../store/sheetBodyHold';
import type { TolvoStore } from '../store/state';

export interface Reminder {
  scheduleOptionId: string | null;
  time: string | null;
}

export const NO_REMINDER: Reminder = { scheduleOptionId: null, time: null };

export const reminderOf = ({ scheduleOptionId, time }: Partial<Reminder>): Reminder => ({
  scheduleOptionId: scheduleOptionId ?? null,
  time: time ?? null,
});

/** Changes the session's item, and no row. */
export const setItem = (fields: Partial<TempTask>) =>
  setTempTaskProps(Object.entries(fields).map(([key, value]) => ({ key: key as keyof TempTask, value })));

const originalOf = (item: TempTask, selectedDate: string): CalendarPickOriginal => ({
  dateString: item.dateString,
  time: item.time,
  scheduleOptionId: item.scheduleOptionId,
  listId: item.listId,
  completed: item.completed,
  completedDate: item.completedDate,
  assigneeUserIds: normalizeAssigneeIds(item.assigneeUserIds),
  selectedDate,
});

export interface MenuOpening {
  itemId: string;
  isEdit: boolean;
  /** What a close without a commit goes back to. */
  dateString: string | null;
  reminder: Reminder;
}

/** One opening of the action sheet after another: what the item was like then, and its way back. */
export function createMenuOpenings(committedRef: CommittedRef) {
  let opening: MenuOpening | null = null;

  function opened({ dispatch, getState }: TolvoStore): void {
    const { app, nonPersistent } = getState();
    const item = nonPersistent.tempTask;
    committedRef.current = false;
    if (item.id) dispatch(setCalendarPickMode({ mode: true, original: originalOf(item, app.selectedDate) }));

    const { pendingActionMenuPane } = nonPersistent;
    dispatch(setActionMenuPane(pendingActionMenuPane ?? 'actions'));
    if (pendingActionMenuPane) dispatch(requestActionMenuPane(null));

    const isEdit = item.type === 'edit';
    opening = item.id
      ? { itemId: item.id, isEdit, dateString: item.dateString ?? null, reminder: reminderOf(item) }
      : null;
    // Inside the sheet an edited reminder is a plain time.
    if (isEdit && item.scheduleOptionId) dispatch(setItem({ scheduleOptionId: null }));
    dropSheetBodyHold();
  }

  /** A day picked on the calendar is committed at once, so it is what a close goes back to. */
  function calendarMoved(original: CalendarPickOriginal | null): void {
    if (!opening?.isEdit || !original) return;
    opening.dateString = original.dateString ?? null;
    opening.reminder = reminderOf(original);
  }

  function restoreEditBaseline(store: TolvoStore): void {
    if (!opening?.isEdit) return;
    const { itemId, dateString, reminder } = opening;
    const item = store.getState().nonPersistent.tempTask;
    // Only a move of the sheet's own was written, and is taken back; not one by a sync or by midnight.
    if (dateString && item.dateString && item.dateString !== dateString)
      takeBackMove(store, itemId, {
        from: { dateString, ...reminder },
        to: { dateString: item.dateString, ...reminderOf(item) },
      });
    const stored = sessionItem(store.getState());
    store.dispatch(setItem({ ...reminderOf(stored), dateString: stored.dateString }));
  }

  function closed(store: TolvoStore): void {
    const item = store.getState().nonPersistent.tempTask;
    // A draft filed with the sheet open, or an edit that ended with it, has left the session: nothing goes back.
    if (opening && !committedRef.current && item.id === opening.itemId) {
      if (item.type === 'edit') restoreEditBaseline(store);
      else if (item.type === 'draft') {
        store.dispatch(setItem({ ...opening.reminder }));
        returnToOwnDay(store);
      }
    }
    committedRef.current = false;
    opening = null;
  }

  return { opened, closed, calendarMoved, restoreEditBaseline, current: () => opening };
}

export type MenuOpenings = ReturnType<typeof createMenuOpenings>;
