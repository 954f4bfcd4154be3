import { keepFilesOf } from '../attachments/deletedAttachments';
import type { Bookmark, DayBuckets, List, Note, Task } from '../db/records';
import { parseUtcMillis } from '../db/values';
import i18n from '../i18n/i18n';
import { getState, getStore } from '../store/access';
import { returnListBookmarks } from '../store/bookmarksSlice';
import { changedRows } from '../store/dayBuckets';
import { listDisplayName } from '../store/listNames';
import { restoreList } from '../store/listsSlice';
import { restoreNote, returnListNotes } from '../store/notesSlice';
import { bustSortCaches } from '../store/refManager';
import { scheduleTaskNotification } from '../store/reminders';
import { findLiveNote, findLiveTask, revealRow } from '../store/rowReveal';
import { setActiveFilter } from '../store/sessionSlice';
import { restoreListTasks, restoreTask, returnListTasks } from '../store/tasksSlice';
import { darkTheme } from '../ui/colorThemes';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';

// Changes are made at once, and one toast offers to undo them. While it shows, further changes join it.

const UNDO_TOAST_DURATION = 5000;

export interface UndoEntry {
  /** A newer entry with the same key takes the older one's place. */
  key?: string | null;
  icon: string;
  title: string;
  message: string;
  undo(): void;
  /** Makes the change final, once it can no longer be undone. */
  finish?(): unknown;
}

interface UndoGroup {
  id: string;
  /** The changes that can be undone, oldest first. */
  entries: UndoEntry[];
}

let current: UndoGroup | null = null;
let groupCount = 0;

function forget(group: UndoGroup): void {
  if (current === group) current = null;
}

function forgetEndedGroup(): void {
  if (current && !toast.isLive(current.id)) current = null;
}

const reportFinish = (error: unknown) => console.error('[undoStack] finish failed', error);

function finishAll(group: UndoGroup): void {
  forget(group);
  for (const { finish } of group.entries.splice(0)) {
    try {
      Promise.resolve(finish?.()).catch(reportFinish);
    } catch (error) {
      reportFinish(error);
    }
  }
}

function undoNewest(group: UndoGroup): 'keep' | undefined {
  const entry = group.entries.pop();
  if (entry) {
    hapticImpact('light');
    entry.undo();
    if (current === group && group.entries.length && toast.isLive(group.id)) {
      present(group);
      return 'keep';
    }
  }
  forget(group);
  return undefined;
}

/** Shows the newest entry in the group's toast. False when no toast can be shown. */
function present(group: UndoGroup): boolean {
  const newest = group.entries[group.entries.length - 1];
  const older = group.entries.length - 1;
  const shownId = toast.show({
    id: group.id,
    icon: newest.icon,
    title: older ? i18n.t('undoToast.more', { title: newest.title, count: older }) : newest.title,
    message: newest.message || undefined,
    accentColor: darkTheme.colors.accent,
    duration: UNDO_TOAST_DURATION,
    action: { label: i18n.t('undoToast.undo'), onPress: () => undoNewest(group) },
    isAwaited: true,
    onHide: () => finishAll(group),
  });
  return shownId !== '';
}

export function pushUndo(entry: UndoEntry): void {
  forgetEndedGroup();
  current ??= { id: `undo-${++groupCount}`, entries: [] };
  const group = current;
  if (entry.key) group.entries = group.entries.filter(({ key }) => key !== entry.key);
  group.entries.push(entry);
  if (!present(group)) finishAll(group);
}

/** Makes everything that could still be undone final, and hides the toast. */
export function finishUndos(): void {
  if (!current) return;
  const { id } = current;
  finishAll(current);
  toast.dismiss(id);
}

/** Withdraws the offer to undo an entry, without calling its `finish`. */
export function dropUndo(key: string | null | undefined): void {
  forgetEndedGroup();
  if (!current || !key) return;
  const group = current;
  const kept = group.entries.filter((entry) => entry.key !== key);
  if (kept.length === group.entries.length) return;
  group.entries = kept;
  if (kept.length) {
    present(group);
    return;
  }
  forget(group);
  toast.dismiss(group.id);
}

/** Schedules the reminder of a task that was reopened or restored, unless the reminder is already due. */
export function scheduleReminderAgain(task: Pick<Task, 'id' | 'text' | 'time' | 'completed'>): void {
  if (task.time && !task.completed && parseUtcMillis(task.time) > Date.now())
    scheduleTaskNotification(task.id, task.text, task.time);
}

// When a delete is undone, the row may already be back: a sync restores it if somebody else has edited it since. Their
// text is newer than the copy kept here, so it stays.

function restoreTaskCopy(copy: Task): void {
  const store = getStore();
  if (!store || findLiveTask(store.getState(), copy.id)) return;
  store.dispatch(restoreTask(copy));
  scheduleReminderAgain(copy);
}

function restoreNoteCopy(copy: Note): void {
  const store = getStore();
  if (store && !findLiveNote(store.getState(), copy.id)) store.dispatch(restoreNote(copy));
}

export function showTaskDeleteUndoToast(task: Task): void {
  if (!task?.id) return;
  const copy = { ...task };
  const endKeeping = keepFilesOf([copy.id]);
  pushUndo({
    icon: 'trash',
    title: i18n.t('undoToast.taskDeleted'),
    message: copy.text,
    undo() {
      bustSortCaches(copy.dateString);
      restoreTaskCopy(copy);
      revealRow(copy);
      endKeeping();
    },
    finish: endKeeping,
  });
}

export function showNoteDeleteUndoToast(note: Note): void {
  if (!note?.id) return;
  const copy = { ...note };
  pushUndo({
    icon: 'trash',
    title: i18n.t('undoToast.noteDeleted'),
    message: copy.title,
    undo() {
      bustSortCaches(copy.dateString);
      restoreNoteCopy(copy);
      revealRow(copy);
    },
  });
}

export interface ListDeleteSnapshot {
  list: List;
  /** The tasks as the store holds them. These records are immutable, so no copies are needed. */
  tasks: Task[];
  noteIds: string[];
  bookmarkIds: string[];
  wasActiveFilter: boolean;
}

const rowsOf = <Row extends Task | Note | Bookmark>(buckets: Record<string, Row[]>, listId: string): Row[] =>
  Object.values(buckets).flatMap((bucket) => bucket.filter((row) => row.listId === listId));
const idsOf = (rows: ReadonlyArray<{ id: string }>) => rows.map(({ id }) => id);

/** Collects what is needed to undo the deletion of a list that is about to begin. Null when there is no such list. */
export function captureListDeleteSnapshot(listId: string): ListDeleteSnapshot | null {
  const state = getState();
  const list = state.lists?.lists.find(({ id }) => id === listId);
  if (!list) return null;
  return {
    list: { ...list },
    tasks: rowsOf(state.tasks.tasks, listId),
    noteIds: idsOf(rowsOf(state.notes.notes, listId)),
    bookmarkIds: idsOf(rowsOf(state.bookmarks.bookmarks, listId)),
    wasActiveFilter: state.nonPersistent.activeFilterId === listId,
  };
}

/**
 * Restores a deleted list and its items with a few store actions, however many items there are. `left` are the tasks
 * right after the deletion: a task that a sync has brought back since then keeps its newer version.
 */
function restoreDeletedList(snapshot: ListDeleteSnapshot, tasksWentToo: boolean, left: DayBuckets<Task>): void {
  const store = getStore();
  if (!store) return;
  const { list, tasks, noteIds, bookmarkIds } = snapshot;
  const listId = list.id;
  const { dispatch } = store;
  const days = new Set(tasks.map(({ dateString }) => dateString));
  for (const day of days) bustSortCaches(day);
  dispatch(restoreList(list));
  if (tasksWentToo) {
    const back = new Set(idsOf(changedRows(left, store.getState().tasks.tasks)));
    dispatch(restoreListTasks({ listId, tasks: tasks.filter(({ id }) => !back.has(id)) }));
    const shown = store.getState().tasks.tasks;
    for (const day of days)
      for (const task of shown[day] ?? []) if (task.listId === listId) scheduleReminderAgain(task);
  } else dispatch(returnListTasks({ listId, tasks }));
  dispatch(returnListNotes({ listId, ids: noteIds }));
  dispatch(returnListBookmarks({ listId, ids: bookmarkIds }));
  if (snapshot.wasActiveFilter) dispatch(setActiveFilter(listId));
}

export function showListDeleteUndoToast(snapshot: ListDeleteSnapshot | null, mode: 'deleteTasks' | 'move'): void {
  if (!snapshot?.list.id) return;
  const endKeeping = keepFilesOf(snapshot.tasks.map(({ id }) => id));
  const left = getState().tasks.tasks;
  pushUndo({
    icon: 'trash',
    title: i18n.t('undoToast.listDeleted'),
    message: listDisplayName(snapshot.list, i18n.t),
    undo() {
      restoreDeletedList(snapshot, mode === 'deleteTasks', left);
      endKeeping();
    },
    finish: endKeeping,
  });
}

const completedKey = (taskId: string) => `completed:${taskId}`;

export function showCompletedUndoToast(task: Pick<Task, 'id' | 'text'>, undo: () => void): void {
  if (!task?.id) return;
  pushUndo({
    key: completedKey(task.id),
    icon: 'checkmark.circle.fill',
    title: i18n.t('undoToast.taskCompleted'),
    message: task.text,
    undo,
  });
}

/** Takes back the offer to undo a completion, once the task has been reopened in another way. */
export function dismissCompletedUndoToast(taskId: string | null | undefined): void {
  if (taskId) dropUndo(completedKey(taskId));
}
