import { setSelectedDate } from '../store/appDaySlice';
import { type TaskMove, takeBackMove } from '../store/editedRow';
import refs from '../store/refManager';
import { findLiveTask } from '../store/rowReveal';
import type { TolvoStore } from '../store/state';
import { formatMovedTitle } from '../ui/movedTitle';
import { pushUndo } from './undoStack';

/** Opens the page of the day to which a task was moved, and offers to undo the move. */
export function showMovedTask(store: TolvoStore, id: string, move: TaskMove): void {
  const { dispatch, getState } = store;
  const { from, to } = move;
  const onUndo = () => {
    if (takeBackMove(store, id, move)) dispatch(setSelectedDate(from.dateString));
  };
  refs.addedRowId = id;
  dispatch(setSelectedDate(to.dateString));
  pushUndo({
    icon: 'checkmark.circle.fill',
    title: formatMovedTitle(to.dateString, getState().app.todayDate, to.time),
    message: findLiveTask(getState(), id)?.text ?? '',
    undo: onUndo,
  });
}
