import { beforeEach, describe, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { removeListFromDatabase } from './listRows';
import { updateNoteInDatabase } from './noteRows';
import { withDbTransaction } from './queue';
import type { Note, Task } from './records';
import {
  addTaskToDatabase,
  DBUpdateTaskPinned,
  DBUpdateTaskSortKeysBatch,
  getTaskReminderRows,
  updateCompletedTaskInDatabase,
  updateTaskInDatabase,
} from './taskRows';

const at = (hour: number) => `2026-03-10T${String(hour).padStart(2, '0')}:00:00.000Z`;

const aTask: Task = {
  id: 't',
  text: 'Call',
  dateString: '2026-03-10',
  createdDate: at(1),
  updatedDate: at(1),
  completed: false,
  pinned: false,
  assigneeUserIds: [],
};

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase();
});

test('a new task is due first on its own day, and empty texts are stored as nothing', async () => {
  await addTaskToDatabase({ ...aTask, time: '', listId: '', assigneeUserIds: ['b', 'a'] });

  expect(await db.row('tasks', 't')).toMatchObject({
    firstDueDate: '2026-03-10',
    time: null,
    listId: null,
    completed: 0,
    completedDate: null,
    assigneeUserIds: '["a","b"]',
  });
});

test('an update keeps the first due day unless one is given, clears assignees and revives the row', async () => {
  await db.insert('tasks', { id: 't', firstDueDate: '2026-03-01', assigneeUserIds: '["a"]', deletedAt: at(1) });

  await updateTaskInDatabase({ ...aTask, dateString: '2026-03-12', firstDueDate: null });
  expect(await db.row('tasks', 't')).toMatchObject({
    dateString: '2026-03-12',
    firstDueDate: '2026-03-01',
    assigneeUserIds: null,
    deletedAt: null,
  });

  await updateTaskInDatabase({ ...aTask, firstDueDate: '2026-03-12' });
  expect((await db.row('tasks', 't')).firstDueDate).toBe('2026-03-12');
});

test('a task that a pull has deleted comes back with new words, and not with a pin', async () => {
  await db.insert('tasks', { id: 't', deletedAt: at(9) });
  await updateTaskInDatabase({ ...aTask, pinned: true, pinnedUpdatedAt: at(10) }, aTask);
  await DBUpdateTaskPinned({ ...aTask, pinned: true, pinnedUpdatedAt: at(10) });
  expect(await db.row('tasks', 't')).toMatchObject({ deletedAt: at(9), pinned: 0 });

  await updateTaskInDatabase({ ...aTask, text: 'Call home', updatedDate: at(10) }, aTask);
  expect(await db.row('tasks', 't')).toMatchObject({ deletedAt: null, text: 'Call home' });
});

describe('an edit of a record that a pull has overtaken', () => {
  const pulled = {
    id: 't',
    completed: 1,
    completedDate: at(9),
    completedUpdatedAt: at(9),
    pinned: 1,
    pinnedUpdatedAt: at(9),
    sortKey: 'a5',
    sortKeyUpdatedAt: at(9),
    dateString: '2026-03-11',
    dateStringUpdatedAt: at(9),
  };
  const shown: Task = {
    ...aTask,
    completedUpdatedAt: at(2),
    pinnedUpdatedAt: at(2),
    sortKey: 'a1',
    sortKeyUpdatedAt: at(2),
    dateStringUpdatedAt: at(2),
  };

  test('writes its text and leaves what the pull brought', async () => {
    await db.insert('tasks', pulled);
    await updateTaskInDatabase({ ...shown, text: 'Call home', updatedDate: at(10) });
    expect(await db.row('tasks', 't')).toMatchObject({ ...pulled, text: 'Call home', updatedDate: at(10) });
  });

  test("still moves the task when that is the edit, even if the other device's clock runs ahead", async () => {
    await db.insert('tasks', pulled);
    await updateTaskInDatabase({ ...shown, dateString: '2026-03-20', dateStringUpdatedAt: at(8), updatedDate: at(8) });
    expect(await db.row('tasks', 't')).toMatchObject({
      ...pulled,
      dateString: '2026-03-20',
      dateStringUpdatedAt: at(8),
    });
  });

  test("never puts a note's old text beside its new document", async () => {
    const stored = { id: 'n', dateString: '2026-03-10', createdDate: at(1), updatedDate: at(9) };
    await db.insert('notes', { ...stored, body: 'new', bodyCrdt: 'NEW=', bodyCrdtUpdatedAt: at(9) });
    const note = { ...stored, body: 'old', bodyCrdt: 'OLD=', bodyCrdtUpdatedAt: at(2), pinned: false } as Note;
    await updateNoteInDatabase({ ...note, title: 'Plan', updatedDate: at(10) });
    expect(await db.row('notes', 'n')).toMatchObject({ title: 'Plan', body: 'new', bodyCrdt: 'NEW=' });
  });
});

test('a completion without a stamp of its own takes that of the row', async () => {
  await db.insert('tasks', { id: 't' });
  await updateCompletedTaskInDatabase({ ...aTask, completed: true, completedDate: at(3), updatedDate: at(3) });
  expect(await db.row('tasks', 't')).toMatchObject({ completed: 1, completedDate: at(3), completedUpdatedAt: at(3) });
});

test("a reorder made during a transaction survives the transaction's failure", async () => {
  await db.insert('tasks', { id: 't', sortKey: 'a0' });
  let reorder: Promise<void> | undefined;
  const page = withDbTransaction(async () => {
    reorder = DBUpdateTaskSortKeysBatch([{ id: 't', sortKey: 'a4', stampedAt: at(4) }]);
    throw new Error('bad page');
  });
  await expect(page).rejects.toThrow('bad page');
  await reorder;
  expect(await db.row('tasks', 't')).toMatchObject({ sortKey: 'a4', sortKeyUpdatedAt: at(4) });
});

test('reminders are those of open, living tasks', async () => {
  await db.insert('tasks', { id: 'open', time: at(5), assigneeUserIds: '["a"]' });
  await db.insert('tasks', { id: 'done', time: at(5), completed: 1 });
  await db.insert('tasks', { id: 'deleted', time: at(5), deletedAt: at(6) });
  await db.insert('tasks', { id: 'empty', time: '' });
  expect(await getTaskReminderRows()).toMatchObject([{ id: 'open', time: at(5), assigneeUserIds: '["a"]' }]);
});

describe('removing a list', () => {
  beforeEach(async () => {
    await db.insert('lists', { id: 'l', list: 'Old' });
    for (const id of ['t1', 't2']) await db.insert('tasks', { id, listId: 'l', dateString: '2026-03-10' });
    const dated = { dateString: '2026-03-10', createdDate: at(1), updatedDate: at(1) };
    await db.insert('notes', { id: 'n', listId: 'l', ...dated });
    await db.insert('bookmarks', { id: 'b', listId: 'l', ...dated });
  });

  const changes = async () =>
    (await db.rows('SELECT entityType, entityId, operation FROM change_log ORDER BY id')).map((row) =>
      Object.values(row).join(' '),
    );

  test('with its tasks deletes them, frees the rest and logs all at one time', async () => {
    await removeListFromDatabase('l', { mode: 'deleteTasks', destListId: 'other' });

    expect(await changes()).toEqual([
      'task t1 delete',
      'task t2 delete',
      'note n update',
      'bookmark b update',
      'list l delete',
    ]);
    const { deletedAt } = await db.row('lists', 'l');
    expect(await db.rows('SELECT DISTINCT clientTimestamp FROM change_log')).toEqual([{ clientTimestamp: deletedAt }]);
    expect((await db.row('tasks', 't1')).deletedAt).toBe(deletedAt);
    expect((await db.row('notes', 'n')).listId).toBeNull();
  });

  test('otherwise moves tasks and notes, but no bookmarks, to the other list', async () => {
    await removeListFromDatabase('l', { destListId: 'other' });

    expect((await db.row('tasks', 't2')).listId).toBe('other');
    expect((await db.row('notes', 'n')).listId).toBe('other');
    expect((await db.row('bookmarks', 'b')).listId).toBeNull();
    expect((await changes()).at(-1)).toBe('list l delete');
  });
});
