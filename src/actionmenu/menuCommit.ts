import type { CommittedRef } from '../composer/actionHandlers';
import { pushUndo } from '../daylist/undoStack';
import type { Task } from '../db/records';
import { setSelectedDate } from '../store/appDaySlice';
import { followEditedRow } from '../store/sessionSlice';
import type { TolvoStore } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import { formatMovedTitle } from '../ui/movedTitle';
import { editedTask, type MenuOpenings, type Reminder, reminderOf, writeReminder } from './menuState';

interface Move {
  id: string;
  from: string;
  to: string;
  /** As the sheet found it. */
  reminder: Reminder;
}

function undoMove(store: TolvoStore, { id, from, to, reminder }: Move): void {
  const task = store.getState().tasks.tasks[to]?.find((row) => row.id === id);
  // It went on to another day, or is gone.
  if (!task || !writeReminder(store, task, reminder, from)) return;
  store.dispatch(followEditedRow({ id, fields: { dateString: from, ...reminder } }));
  store.dispatch(setSelectedDate(from));
}

/** The task now lies on another day than when the sheet opened: that day is shown, and the way back offered. */
function showMove(store: TolvoStore, task: Task, move: Move): void {
  const { dispatch, getState } = store;
  dispatch(setSelectedDate(move.to));
  pushUndo({
    icon: 'checkmark.circle.fill',
    title: formatMovedTitle(move.to, getState().app.todayDate, getState().nonPersistent.tempTask.time),
    message: task.text,
    undo: () => undoMove(store, move),
  });
}

interface Host {
  store: TolvoStore;
  openings: MenuOpenings;
  committedRef: CommittedRef;
  closeAndRefocus(): void;
}

/** Keeps what the sheet changed. A draft carries it until it is filed; an edited task is written now. */
export function commitMenu({ store, openings, committedRef, closeAndRefocus }: Host): void {
  hapticImpact('light');
  const item = store.getState().nonPersistent.tempTask;
  if (!item.type) return;
  const task = editedTask(store.getState());
  const opening = openings.current();
  if (task && writeReminder(store, task, reminderOf(item))) {
    const { dateString: from, reminder } = opening ?? {};
    if (from && reminder && item.dateString && item.dateString !== from)
      showMove(store, task, { id: task.id, from, to: item.dateString, reminder });
  }
  committedRef.current = true;
  closeAndRefocus();
}
