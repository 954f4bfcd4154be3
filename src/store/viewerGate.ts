import type { Middleware, UnknownAction } from '@reduxjs/toolkit';
import { isListSharedWithMe } from '../db/listOrder';
import type { DayBuckets, Task } from '../db/records';
import { type RightsRow, selectCanReorderRow, selectIsViewerForResource } from './sharingRights';
import type { RootState } from './state';

// Drops, before any reducer runs, the writes to shared data that the signed-in user may not make. A dropped action
// leaves no trace but its notice, and its dispatch gives nothing back.

const NOTICE_INTERVAL_MS = 2500;

interface Payload extends Record<string, unknown> {
  id?: string;
  dateString?: string;
  listId?: string | null;
  taskId?: string;
  attachmentId?: string;
  tasks?: Task[];
  logReorder?: boolean;
}

interface StoredRow extends RightsRow {
  id: string;
  sortKey?: string | null;
}

type Slice = 'tasks' | 'notes' | 'bookmarks';
type Resource = string | null | undefined;

const bucketsOf = (state: RootState, slice: Slice) =>
  (state[slice] as unknown as Record<string, DayBuckets<StoredRow>> | undefined)?.[slice] ?? {};

/** Searches the named day when it has a bucket, else every day. */
function findRow(state: RootState, slice: Slice, id: unknown, dateString?: string): StoredRow | undefined {
  const buckets = bucketsOf(state, slice);
  const named = dateString ? buckets[dateString] : undefined;
  for (const bucket of named ? [named] : Object.values(buckets)) {
    const row = bucket.find((candidate) => candidate.id === id);
    if (row) return row;
  }
  return undefined;
}

/** The stored tasks whose place a logged reorder changes, with the list that each is in. */
function loggedReorderRows(state: RootState, payload: Payload): RightsRow[] {
  if (!payload.logReorder || !Array.isArray(payload.tasks)) return [];
  const stored = new Map(bucketsOf(state, 'tasks')[payload.dateString ?? '']?.map((row) => [row.id, row]));
  return payload.tasks
    .filter((task) => !stored.has(task.id) || stored.get(task.id)?.sortKey !== task.sortKey)
    .map((task) => ({
      _kind: 'task',
      id: task.id,
      listId: 'listId' in task ? task.listId : findRow(state, 'tasks', task.id, payload.dateString)?.listId,
    }));
}

type Candidates = (state: RootState, payload: Payload) => Resource[];

const givenList: Candidates = (_state, payload) => [payload.listId];
const storedList =
  (slice: Slice): Candidates =>
  (state, { id, dateString }) => [findRow(state, slice, id, dateString)?.listId];
const storedOrGivenList =
  (slice: Slice): Candidates =>
  (state, payload) => [...storedList(slice)(state, payload), payload.listId];
const noteItselfThen =
  (lists: Candidates): Candidates =>
  (state, payload) => [payload.id, ...lists(state, payload)];
const listItself: Candidates = (_state, payload) => [payload.id || payload.listId];

function listOfAttachment(state: RootState, payload: Payload): Resource[] {
  const attachmentId = payload.id ?? payload.attachmentId;
  const taskId =
    payload.taskId ??
    Object.entries(state.attachments?.byTaskId ?? {}).find(([, held]) =>
      held.some(({ id }) => id === attachmentId),
    )?.[0];
  return [findRow(state, 'tasks', taskId)?.listId];
}

/** For each gated write the resources on which a viewer's role forbids it. */
const GATED: Record<string, Candidates> = {
  'tasks/addTask': givenList,
  'tasks/restoreTask': givenList,
  'tasks/removeTask': storedList('tasks'),
  'tasks/setTaskCompleted': storedList('tasks'),
  'tasks/setTaskPinned': storedList('tasks'),
  'tasks/setTaskAssignees': storedList('tasks'),
  'tasks/setTaskSortKey': storedList('tasks'),
  'tasks/updateTask': storedOrGivenList('tasks'),
  'tasks/setTaskList': storedOrGivenList('tasks'),
  'tasks/setTasksForDate': (state, payload) => loggedReorderRows(state, payload).map((row) => row.listId),
  'notes/addNote': noteItselfThen(givenList),
  'notes/restoreNote': noteItselfThen(givenList),
  'notes/updateNote': noteItselfThen(storedOrGivenList('notes')),
  'notes/updateNoteTitle': noteItselfThen(storedList('notes')),
  'notes/updateNoteBody': noteItselfThen(storedList('notes')),
  'notes/setNotePinned': noteItselfThen(storedList('notes')),
  'notes/setNoteArchived': noteItselfThen(storedList('notes')),
  'notes/removeNote': noteItselfThen(storedList('notes')),
  'notes/setNoteSortKey': noteItselfThen(storedList('notes')),
  'notes/moveNote': noteItselfThen(storedOrGivenList('notes')),
  'bookmarks/addBookmark': givenList,
  'bookmarks/updateBookmark': storedOrGivenList('bookmarks'),
  'bookmarks/removeBookmark': storedOrGivenList('bookmarks'),
  'bookmarks/setBookmarkSortKey': storedOrGivenList('bookmarks'),
  'lists/deleteList': listItself,
  'lists/restoreList': listItself,
  'lists/updateList': () => [],
  'lists/moveList': () => [],
  'lists/setListSortMode': () => [],
  'attachments/deleteAttachment': listOfAttachment,
};

const CHANGES_LIST: Record<string, Slice> = {
  'tasks/setTaskList': 'tasks',
  'tasks/updateTask': 'tasks',
  'notes/moveNote': 'notes',
  'notes/updateNote': 'notes',
};

const OWNER_ONLY = new Set(['lists/updateList', 'lists/moveList', 'lists/setListSortMode']);

const REORDERS: Record<string, [Slice, string]> = {
  'tasks/setTaskSortKey': ['tasks', 'task'],
  'notes/setNoteSortKey': ['notes', 'note'],
  'bookmarks/setBookmarkSortKey': ['bookmarks', 'bookmark'],
};

/** Rows do not move between lists of different owners. */
function crossesOwners(state: RootState, type: string, payload: Payload): boolean {
  const slice = CHANGES_LIST[type];
  if (!slice || payload.listId == null) return false;
  const row = findRow(state, slice, payload.id, payload.dateString);
  const lists = state.lists?.lists ?? [];
  const target = lists.find(({ id }) => id === payload.listId);
  if (!row || !target || (row.listId ?? null) === payload.listId) return false;
  const source = row.ownerId || lists.find(({ id }) => id === row.listId)?.ownerId || null;
  return source !== (target.ownerId || null);
}

function ownersList(state: RootState, type: string, payload: Payload): string | null {
  const id = OWNER_ONLY.has(type) ? payload.id || payload.listId : null;
  if (!id) return null;
  const list = state.lists?.lists.find((candidate) => candidate.id === id) ?? { id };
  return isListSharedWithMe(list, state.sharing?.roleByResourceId ?? {}) ? id : null;
}

function blockedResourceId(state: RootState, type: string, payload: Payload): Resource {
  return GATED[type](state, payload).find((id) => selectIsViewerForResource(state, id));
}

function refusedReorderRowId(state: RootState, type: string, payload: Payload): string | undefined {
  let rows: RightsRow[] = [];
  if (type === 'tasks/setTasksForDate') rows = loggedReorderRows(state, payload);
  else if (REORDERS[type]) {
    const [slice, _kind] = REORDERS[type];
    const row = findRow(state, slice, payload.id, payload.dateString);
    if (row) rows = [{ ...row, _kind }];
  }
  return rows.find((row) => !selectCanReorderRow(state, row))?.id;
}

type Notice = (textKey: string) => void;
let showNotice: Notice = () => {};
let lastNoticeAt = 0;

/** What tells the user: a warning haptic and an error toast with the text of this key. */
export function onBlockedWrite(notice: Notice): void {
  showNotice = notice;
}

function notify(textKey: string): boolean {
  const now = Date.now();
  if (now - lastNoticeAt < NOTICE_INTERVAL_MS) return false;
  lastNoticeAt = now;
  try {
    showNotice(textKey);
  } catch {
    // The write is refused all the same.
  }
  return true;
}

/** For gestures on read-only items that are refused before any write. False when another notice was just shown. */
export function notifyReadOnly(): boolean {
  return notify('sharing.readOnlyBlocked');
}

/** The log line and the text key of the first rule that forbids the action, or null. */
function refusalOf(state: RootState, type: string, payload: Payload): [textKey: string, ...line: string[]] | null {
  if (crossesOwners(state, type, payload))
    return ['sharing.crossOwnerMoveBlocked', '[viewerGate] blocked cross-owner move:', type];

  const ownedByOther = ownersList(state, type, payload);
  if (ownedByOther)
    return [
      'sharing.ownerOnlyBlocked',
      "[viewerGate] blocked a change to the owner's list:",
      type,
      'list=',
      ownedByOther,
    ];

  if (!Object.keys(state.sharing?.roleByResourceId ?? {}).length) return null;

  const readOnly = blockedResourceId(state, type, payload);
  if (readOnly)
    return ['sharing.readOnlyBlocked', '[viewerGate] blocked read-only write:', type, 'resource=', readOnly];

  const row = refusedReorderRowId(state, type, payload);
  if (row) return ['sharing.reorderBlocked', '[viewerGate] blocked a reorder the owner keeps:', type, 'row=', row];
  return null;
}

export const viewerGateMiddleware: Middleware<object, RootState> = (store) => (next) => (action) => {
  const { type, payload } = action as UnknownAction & { payload?: unknown };
  if (typeof type !== 'string' || !Object.hasOwn(GATED, type) || !payload || typeof payload !== 'object')
    return next(action);

  const refusal = refusalOf(store.getState(), type, payload as Payload);
  if (!refusal) return next(action);

  const [textKey, ...line] = refusal;
  console.warn(...line);
  notify(textKey);
  return undefined;
};
