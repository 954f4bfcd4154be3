import { newId } from '../lib/ids';
import { addBookmark, updateBookmark } from '../store/bookmarksSlice';
import { bringBackEdited, changeTask, findEditedRow, findRowLike, storedEditTextOf } from '../store/editedRow';
import { addNote, updateNote } from '../store/notesSlice';
import { editKindOf, type RowKind, type SessionRow } from '../store/sessionSelectors';
import type { TempTask } from '../store/sessionSlice';
import { selectIsViewerForItem } from '../store/sharingRights';
import type { TolvoStore } from '../store/state';
import { addTask } from '../store/tasksSlice';
import { tellEndedLists } from '../sync/refusals';

// What is written in an edit stays with its writer, also when others have taken the row away meanwhile, or the right to
// write there.

/**
 * The row in which the words for somebody else's stay with their writer. It bears the date of that one, as does each from an
 * earlier time at which the right had ended: that is the writer's own by now.
 */
function ownRowAfter({ getState }: TolvoStore, copy: TempTask, theirs: SessionRow): SessionRow | undefined {
  const { begunAt = '' } = copy;
  const isIt = ({ ownerId, createdDate, updatedDate = '' }: SessionRow) =>
    !ownerId && createdDate === theirs.createdDate && updatedDate >= begunAt;
  return theirs.ownerId ? findRowLike(getState(), copy, isIt) : undefined;
}

function keepAsOwn({ dispatch, getState }: TolvoStore, kind: RowKind, theirs: SessionRow, text: string): void {
  const { lists, app } = getState();
  const { dateString = app.todayDate, createdDate, listId } = theirs;
  const own = { id: newId(), dateString, createdDate, listId: null };
  if (kind === 'note') dispatch(addNote({ ...own, title: text }));
  else if (kind === 'bookmark') dispatch(addBookmark({ ...own, label: text }));
  else dispatch(addTask({ ...own, text }));
  tellEndedLists(lists.lists.filter(({ id }) => id === listId).map(({ list }) => list));
}

function writeInto(store: TolvoStore, kind: RowKind, { id, dateString = '' }: SessionRow, text: string): void {
  if (kind === 'note') store.dispatch(updateNote({ id, dateString, title: text }));
  else if (kind === 'bookmark') store.dispatch(updateBookmark({ id, dateString, label: text }));
  else changeTask(store, id, { text });
}

export function saveWords(store: TolvoStore, copy: TempTask, text: string): void {
  const { getState } = store;
  const kind = editKindOf(copy);
  const seen = findEditedRow(getState(), copy) ?? copy.gone;
  if (seen) {
    const isReadOnly = selectIsViewerForItem(getState(), seen);
    const hasList = getState().lists.lists.some(({ id }) => id === seen.listId);
    const own = isReadOnly || !hasList ? ownRowAfter(store, copy, seen) : undefined;
    if (own) writeInto(store, kind, own, text);
    else if (isReadOnly) keepAsOwn(store, kind, seen, text);
    if (own || isReadOnly) return;
  }

  bringBackEdited(store, copy);
  const row = findEditedRow(getState(), copy);
  if (row && text !== storedEditTextOf(getState(), copy)) writeInto(store, kind, row, text);
}
