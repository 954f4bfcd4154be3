import type { List } from '../db/records';
import { updateBookmark } from '../store/bookmarksSlice';
import { countGesture, GESTURE } from '../store/gestures';
import { updateNote } from '../store/notesSlice';
import refs from '../store/refManager';
import { findLiveTask } from '../store/rowReveal';
import { editKindOf } from '../store/sessionSelectors';
import { setTempTaskProps, type TempTask } from '../store/sessionSlice';
import type { TolvoStore } from '../store/state';
import { setTaskList } from '../store/tasksSlice';
import { notifyReadOnly } from '../store/viewerGate';
import { hapticImpact, hapticNotification } from '../ui/haptics';

/** The row that is being edited moves at once. False when the viewer gate refused it, with its own notice. */
function moveEditedRow({ dispatch, getState }: TolvoStore, item: TempTask, listId: string): boolean {
  if (!getState().nonPersistent.currentlyEditingTaskId || !item.id || !item.dateString) return true;
  const row = { id: item.id, dateString: item.dateString, listId };
  const kind = editKindOf(item);
  if (kind === 'note') return !!dispatch(updateNote(row));
  if (kind === 'bookmark') return !!dispatch(updateBookmark(row));
  // Nothing but the list: the item may carry a reminder that is only being tried.
  const day = findLiveTask(getState(), item.id)?.dateString;
  return !day || !!dispatch(setTaskList({ ...row, dateString: day }));
}

/** Takes a list that was just made for the session's item. */
export function takeListForItem(store: TolvoStore, listId: string): void {
  if (!moveEditedRow(store, store.getState().nonPersistent.tempTask, listId)) return;
  store.dispatch(setTempTaskProps([{ key: 'listId', value: listId }]));
}

/** A tap on a list's pill during a session. False when the item stays in its list. */
export function pickListForItem(store: TolvoStore, { id }: Pick<List, 'id'>): boolean {
  const { sharing, nonPersistent, lists } = store.getState();
  // The pill of All can still be pressed without a touch, and a list may be gone before its pill.
  if (!lists.lists.some((list) => list.id === id)) return false;
  if (sharing.roleByResourceId[id] === 'viewer') {
    if (!notifyReadOnly()) hapticNotification('warning');
    return false;
  }

  hapticImpact('light');
  const item = nonPersistent.tempTask;
  if (!moveEditedRow(store, item, id)) return false;
  // Assignees are members of the list that the item leaves.
  const losesAssignees = (item.listId ?? null) !== id && !!item.assigneeUserIds?.length;
  store.dispatch(
    setTempTaskProps([
      { key: 'listId', value: id },
      ...(losesAssignees ? [{ key: 'assigneeUserIds' as const, value: [] }] : []),
    ]),
  );
  return true;
}

/** A second tap on the active pill. */
export function scrollDayToTop(dateString: string): void {
  hapticImpact('light');
  countGesture(GESTURE.scrollTopPillRetap);
  refs.taskListScrollToTop[dateString]?.();
}
