import type { Task } from '../db/records';
import { newId } from '../lib/ids';
import { updateBookmark } from '../store/bookmarksSlice';
import { bringBackEdited, changeTask, findEditedRow, storedEditTextOf } from '../store/editedRow';
import { updateNote } from '../store/notesSlice';
import { editKindOf, type SessionRow } from '../store/sessionSelectors';
import type { TempTask } from '../store/sessionSlice';
import { selectIsViewerForItem } from '../store/sharingRights';
import type { TolvoStore } from '../store/state';
import { addTask } from '../store/tasksSlice';
import { tellEndedLists } from '../sync/refusals';

// What is written in an edit stays with its writer, also when others have taken the row away meanwhile, or the right to
// write there.

/** The task in which the words for somebody else's stay with their writer. It bears the date of that one. */
function ownTaskAfter({ getState }: TolvoStore, theirs: SessionRow): Task | undefined {
  if (!theirs.ownerId) return undefined;
  const tasks = Object.values(getState().tasks.tasks).flat();
  return tasks.find(({ ownerId, createdDate }) => !ownerId && createdDate === theirs.createdDate);
}

function keepAsOwn({ dispatch, getState }: TolvoStore, theirs: SessionRow, text: string): void {
  const { lists, app } = getState();
  const { dateString = app.todayDate, createdDate, listId } = theirs;
  dispatch(addTask({ id: newId(), text, dateString, createdDate, listId: null }));
  tellEndedLists(lists.lists.filter(({ id }) => id === listId).map(({ list }) => list));
}

export function saveWords(store: TolvoStore, copy: TempTask, text: string): void {
  const { dispatch, getState } = store;
  const kind = editKindOf(copy);
  const seen = findEditedRow(getState(), copy) ?? copy.gone;
  if (seen && kind === 'task') {
    const isReadOnly = selectIsViewerForItem(getState(), seen);
    const hasList = getState().lists.lists.some(({ id }) => id === seen.listId);
    const own = isReadOnly || !hasList ? ownTaskAfter(store, seen) : undefined;
    if (own) changeTask(store, own.id, { text });
    else if (isReadOnly) keepAsOwn(store, seen, text);
    if (own || isReadOnly) return;
  }

  bringBackEdited(store, copy);
  const row = findEditedRow(getState(), copy);
  if (!row || text === storedEditTextOf(getState(), copy)) return;
  const ref = { id: row.id, dateString: row.dateString ?? '' };
  if (kind === 'note') dispatch(updateNote({ ...ref, title: text }));
  else if (kind === 'bookmark') dispatch(updateBookmark({ ...ref, label: text }));
  else changeTask(store, row.id, { text });
}
