import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { shareConnection } from './connection';
import { readRemainingDays } from './laterDays';
import {
  getAllNotesFromDatabase,
  getPreloadCursorSnapshot,
  getPreloadedValuesFromDatabase,
  getTodayValuesFromDatabase,
  type PreloadedValues,
} from './preload';
import { submitWrite, withDbTransaction } from './queue';

const NOW = '2026-03-10T08:00:00.000Z';
const DAY = '2026-03-10';

let db: TestDatabase;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  db = await openTestDatabase();
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const addTask = (id: string, columns = {}) => db.insert('tasks', { id, text: id, dateString: DAY, ...columns });
const addNote = (id: string, columns = {}) =>
  db.insert('notes', { id, dateString: DAY, createdDate: NOW, updatedDate: NOW, ...columns });

const preload = async () => (await getPreloadedValuesFromDatabase()) as PreloadedValues;
const ids = (rows: Array<{ id: string }>) => rows.map(({ id }) => id);

/** Shares a connection on which reading the table fails the given number of times. */
function failing(table: string, times: number): void {
  let left = times;
  shareConnection({
    ...db,
    run: (sql, params) => {
      if (!sql.includes(`FROM ${table}`) || left-- <= 0) return db.run(sql, params);
      return Promise.reject(new Error('disk I/O error'));
    },
  });
}

test('a day lists its keyed tasks in plain text order, then those without a key; deleted ones are gone', async () => {
  await addTask('none');
  await addTask('second', { sortKey: 'a0' });
  await addTask('first', { sortKey: 'Zz' });
  await addTask('deleted', { sortKey: 'a1', deletedAt: NOW });
  await addTask('earlier', { dateString: '2026-03-09' });

  const { tasks } = (await preload()).tasks;

  expect(Object.keys(tasks)).toEqual(['2026-03-09', DAY]);
  expect(ids(tasks[DAY])).toEqual(['first', 'second', 'none']);
});

describe('a start', () => {
  const LATER = '2026-03-11';
  const start = async () => ((await getPreloadedValuesFromDatabase({ isStart: true })) as PreloadedValues).tasks.tasks;

  beforeEach(async () => {
    await addTask('second', { sortKey: 'a1' });
    await addTask('first', { sortKey: 'a0' });
    await addTask('later', { dateString: LATER });
  });

  test('has every task, and reads none before it is asked for', async () => {
    const read = vi.spyOn(db, 'runSync');
    shareConnection(db);
    const tasks = await start();
    await submitWrite('UPDATE settings SET soundEnabled = 0');
    expect(read).not.toHaveBeenCalled();

    expect(ids(tasks[DAY])).toEqual(['first', 'second']);
    expect(tasks[DAY]).toBe(tasks[DAY]);
    expect(read).toHaveBeenCalledTimes(1);
    await readRemainingDays();
    expect(read).toHaveBeenCalledTimes(2);
    expect(tasks).toEqual((await preload()).tasks.tasks);
  });

  test.each([
    { writer: 'a change', write: () => submitWrite('UPDATE tasks SET text = ?', ['new']) },
    { writer: 'a transaction', write: () => withDbTransaction(() => db.run('UPDATE tasks SET text = ?', ['new'])) },
  ])('keeps the days as they were before $writer', async ({ write }) => {
    const tasks = await start();
    await write();
    expect(tasks[LATER]).toMatchObject([{ id: 'later', text: 'later' }]);
  });

  test('goes on past a day that cannot be read', async () => {
    const runSync: typeof db.runSync = (sql, params) => {
      if (params?.[0] === LATER) throw new Error('disk I/O error');
      return db.runSync(sql, params);
    };
    shareConnection({ ...db, runSync });
    const tasks = await start();
    await submitWrite('UPDATE tasks SET text = ?', ['new']);
    expect(tasks[DAY]).toMatchObject([{ text: 'first' }, { text: 'second' }]);
    expect(() => tasks[LATER]).toThrow();
  });
});

test('a stored task becomes the record that the store holds', async () => {
  await addTask('t', { completed: 1, pinned: null, assigneeUserIds: '["B","a "]', scheduleOptionId: 'preset' });

  const [task] = (await preload()).tasks.tasks[DAY];

  expect(task).toMatchObject({
    completed: true,
    pinned: false,
    assigneeUserIds: ['a', 'b'],
    scheduleOptionId: 'preset',
  });
  expect(task.completedDate).toBeNull();
  expect(task).not.toHaveProperty('deletedAt');
  expect(getTodayValuesFromDatabase()).toEqual({ todayDateString: DAY, tasks: [task] });
});

test('a day named like a built-in property does not stop the start', async () => {
  await addTask('t', { dateString: '__proto__' });
  await addTask('u', { dateString: 'constructor' });

  expect(Object.keys((await preload()).tasks.tasks)).toEqual(['__proto__', 'constructor']);
});

test("a shared list shows the user's own values and never the owner's wish to hide it", async () => {
  await db.run('DELETE FROM lists');
  const owner = { ownerId: 'someone', color: 'oklch(62% 0.22 250)', hiddenFromAll: 1 };
  await db.insert('lists', { id: 'shared', list: 'Shared', sortKey: 'a1', ...owner });
  await db.insert('lists', { id: 'mine', list: 'Mine', sortKey: 'a2', color: '#DE6E58', hiddenFromAll: 1 });
  await db.insert('lists', { id: 'keyless', list: 'Keyless' });
  await db.insert('list_user_prefs', { listId: 'shared', color: '#112233', sortKey: 'a3' });

  const { lists } = (await preload()).lists;

  expect(ids(lists)).toEqual(['mine', 'shared', 'keyless']);
  expect(lists[0]).toMatchObject({ color: '#DE6E58', hiddenFromAll: true, userColor: null, userHiddenFromAll: null });
  expect(lists[1]).toMatchObject({
    color: '#112233',
    ownerColor: '#0086FF',
    hiddenFromAll: false,
    ownerHiddenFromAll: true,
    sortKey: 'a1',
    userSortKey: 'a3',
  });
});

test('unset and unknown settings read as their defaults', async () => {
  await db.run(
    `UPDATE settings SET soundEnabled = NULL, separateNotes = NULL, telemetryEnabledMobile = NULL, notifyAssignments = 0,
     newTaskPosition = 'middle', composerSlotLeft = 'fly', themeMode = '', lastKeyboardHeight = 300`,
  );

  expect((await preload()).settings).toMatchObject({
    soundEnabled: true,
    separateNotes: false,
    telemetryEnabledMobile: null,
    notifyAssignments: false,
    newTaskPosition: 'top',
    composerSlotLeft: 'setReminder',
    themeMode: 'system',
    lastKeyboardHeight: 300,
  });
});

test('only finished and remote attachments are loaded, in their order', async () => {
  const attachment = { taskId: 't', createdDate: NOW, updatedDate: NOW };
  await db.insert('attachments', { ...attachment, id: 'late', status: 'ready', sortOrder: 2 });
  await db.insert('attachments', { ...attachment, id: 'capture', status: 'pending', sortOrder: 0 });
  await db.insert('attachments', {
    ...attachment,
    id: 'remote',
    status: 'remote',
    uploadStatus: 'remote',
    sortOrder: 1,
  });

  const { byTaskId } = (await preload()).attachments;

  expect(ids(byTaskId.t)).toEqual(['remote', 'late']);
  expect(byTaskId.t[0].hasRemoteThumbnail).toBe(0);
});

test('a passing failure costs nothing', async () => {
  await addTask('t');
  await addNote('n');
  failing('notes', 1);
  expect(ids((await preload()).notes.notes[DAY])).toEqual(['n']);
  failing('tasks', 1);
  expect(ids((await preload()).tasks.tasks[DAY])).toEqual(['t']);
});

test('tasks that cannot be read give an empty record, unreadable notes only an app without notes', async () => {
  await addTask('t');
  await addNote('n');
  failing('tasks', 2);
  expect(await getPreloadedValuesFromDatabase()).toEqual({});
  failing('notes', 2);
  expect(await preload()).toMatchObject({ tasks: { tasks: { [DAY]: [{ id: 't' }] } }, notes: { notes: {} } });
  failing('settings', 0);
  await db.run('DELETE FROM settings');
  expect(await getPreloadedValuesFromDatabase()).toEqual({});
});

test('the cursor is remembered as the last preload saw it, null when there is none', async () => {
  await preload();
  expect(getPreloadCursorSnapshot()).toBeNull();
  await db.run("UPDATE sync_meta SET lastSyncedCursor = 'c7'");
  expect(getPreloadCursorSnapshot()).toBeNull();
  await preload();
  expect(getPreloadCursorSnapshot()).toBe('c7');
});

test('a note reloaded after a move keeps its document', async () => {
  await addNote('n', { title: '', bodyCrdt: 'AAA=', bodyCrdtUpdatedAt: NOW, archivedDate: NOW });

  const [note] = (await getAllNotesFromDatabase())[DAY];

  expect(note).toMatchObject({ title: '', body: '', bodyCrdt: 'AAA=', bodyCrdtUpdatedAt: NOW, archivedDate: NOW });
});
