import { beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { softDeleteAttachment } from './attachmentRows';
import {
  countUnsyncedChanges,
  deleteSyncedChangesOlderThan,
  logListChange,
  logNoteChange,
  logSettingsChange,
  logTaskChange,
  markChangesSynced,
} from './changeLog';
import { removeListFromDatabase } from './listRows';
import { listFieldsPayload } from './payloads';
import { getPendingChanges } from './pendingChanges';
import { whenWritesSettled } from './queue';
import type { List } from './records';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase();
});

const pending = async (limit?: number) => {
  await whenWritesSettled();
  return getPendingChanges(limit);
};

describe('the changes of one record become one', () => {
  test.each([
    { story: 'new, then edited', operations: ['insert', 'update', 'update'], expected: 'insert', payload: { n: 3 } },
    { story: 'edited', operations: ['update', 'update'], expected: 'update', payload: { n: 2 } },
    { story: 'new, then deleted', operations: ['insert', 'delete'], expected: 'delete', payload: null },
    { story: 'deleted, then restored', operations: ['delete', 'insert'], expected: 'insert', payload: { n: 2 } },
  ] as const)('a task that is $story', async ({ operations, expected, payload }) => {
    operations.forEach((operation, index) => {
      logTaskChange(operation, 't', operation === 'delete' ? null : { n: index + 1 });
    });

    const changes = await pending();
    expect(changes).toMatchObject([{ entityId: 't', operation: expected, payload }]);
    expect(changes[0].coveredIds).toHaveLength(operations.length);
    expect(await countUnsyncedChanges()).toBe(1);
  });

  test('a list is sent with all fields that changed, the settings too', async () => {
    logListChange('update', 'l', { list: 'Old', color: '#111111' });
    logListChange('update', 'l', { list: 'New' });
    logSettingsChange({ language: 'lt', themeMode: 'dark' });
    logSettingsChange({ themeMode: 'light' });
    logSettingsChange({ dateHeaderFormat: 'long' });

    const [list, settings] = await pending();
    expect(list.payload).toEqual({ list: 'New', color: '#111111' });
    expect(settings.payload).toEqual({ language: 'lt', dateHeaderFormat: 'long', updatedAt: expect.any(String) });
    expect(settings.coveredIds).toHaveLength(2);
  });

  test('a note leaves one document in the log, however long it is written', async () => {
    logNoteChange('insert', 'n', { body: '' });
    for (const body of ['A', 'A plan', 'A plan for']) logNoteChange('update', 'n', { body });
    logNoteChange('update', 'other', { body: 'Milk' });

    expect(await pending()).toMatchObject([
      { operation: 'insert', payload: { body: 'A plan for' } },
      { operation: 'update', payload: { body: 'Milk' } },
    ]);
    expect(await db.rows('SELECT id FROM change_log')).toHaveLength(3);
  });

  test('a note that loses its list before it was sent keeps its document, which is not sent twice', async () => {
    const at = '2026-03-10T08:00:00.000Z';
    const note = { id: 'n', title: '', body: 'Plan', bodyCrdt: 'AAA=', dateString: '2026-03-10', listId: 'l' };
    await db.insert('notes', { ...note, createdDate: at, updatedDate: at });
    logNoteChange('update', 'n', { bodyCrdt: 'AAA=' });
    await removeListFromDatabase('l');

    const [change] = await pending();
    expect(change.payload).toMatchObject({ listId: null, bodyCrdt: 'AAA=' });
    await markChangesSynced(change.coveredIds);
    await db.run("UPDATE notes SET listId = 'm'");
    await removeListFromDatabase('m');
    expect((await pending()).find(({ entityId }) => entityId === 'n')?.payload).not.toHaveProperty('bodyCrdt');
  });

  const row = {
    id: 't',
    text: 'Call',
    dateString: '2026-12-22',
    createdDate: '2026-12-22',
    updatedDate: '2026-12-22',
  };

  test('an edited task whose delete is only just being written is not sent as deleted', async () => {
    await db.insert('tasks', row);
    logTaskChange('update', 't', row);
    await whenWritesSettled();
    await db.run("UPDATE tasks SET deletedAt = '2026-12-22'");

    expect(await pending()).toMatchObject([{ operation: 'update', payload: { text: 'Call', deletedAt: null } }]);
  });

  test('a task whose last edit is logged after its delete is sent as deleted', async () => {
    await db.insert('tasks', { ...row, deletedAt: '2026-12-23' });
    for (const operation of ['delete', 'update'])
      await db.run(
        `INSERT INTO change_log (entityType, entityId, operation, payload, clientTimestamp) VALUES ('task', 't', ?, ?, 'now')`,
        [operation, operation === 'delete' ? null : JSON.stringify(row)],
      );

    expect(await pending()).toMatchObject([{ operation: 'update', payload: { deletedAt: '2026-12-23' } }]);
  });

  test('a damaged payload does not keep the others from being sent', async () => {
    await db.run(`INSERT INTO change_log (entityType, entityId, operation, payload, clientTimestamp)
                  VALUES ('task', 't1', 'update', '{"text', 'now'), ('list', 'l', 'update', '[1]', 'now')`);
    logListChange('update', 'l', { list: 'New' });
    logTaskChange('update', 't2', { text: 'Call' });

    expect((await pending()).map(({ payload }) => payload)).toEqual([null, { list: 'New' }, { text: 'Call' }]);
  });
});

test('a full page takes in the new list that one of its tasks stands in', async () => {
  for (let index = 0; index < 5; index++) logTaskChange('update', `t${index}`, { listId: index === 1 ? 'new' : 'old' });
  logListChange('insert', 'gone', {});
  logListChange('update', 'old', { color: '#111111' });
  logListChange('insert', 'new', { list: 'New' });

  const page = await pending(5);
  expect(page.map(({ entityId }) => entityId)).toEqual(['t0', 't1', 't2', 't3', 'new']);
  await markChangesSynced(page.flatMap(({ coveredIds }) => coveredIds));
  expect((await pending(5)).map(({ entityId }) => entityId)).toEqual(['t4', 'gone', 'old']);
});

test('many rows are marked in slices that one statement can bind', async () => {
  const run = vi.spyOn(db, 'run');
  await db.run(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
                INSERT INTO change_log (entityType, entityId, operation, clientTimestamp, synced)
                SELECT 'task', i, 'update', '2026-03-10', 0 FROM n`);
  expect(run).toHaveBeenCalledOnce();

  await markChangesSynced(Array.from({ length: 1901 }, (_, index) => index + 1));
  expect(await countUnsyncedChanges()).toBe(99);
});

test('only rows that were sent are pruned', async () => {
  logTaskChange('update', 'sent', {});
  logTaskChange('update', 'unsent', {});
  await markChangesSynced([(await pending())[0].id]);

  await deleteSyncedChangesOlderThan('2000');
  expect(await db.rows('SELECT entityId FROM change_log')).toHaveLength(2);
  await deleteSyncedChangesOlderThan('3000');
  expect(await db.rows('SELECT entityId FROM change_log')).toEqual([{ entityId: 'unsent' }]);
});

test('the delete of a task is kept for as long as its files wait for their own', async () => {
  const row = { createdDate: '2026-12-22', updatedDate: '2026-12-22' };
  for (const id of ['with file', 'without']) {
    await db.insert('tasks', { ...row, id, text: '', dateString: '2026-12-22', deletedAt: '2026-12-22' });
    logTaskChange('delete', id, null, '2026-12-22');
  }
  await db.insert('attachments', { ...row, id: 'a', taskId: 'with file', status: 'ready', sortOrder: 0 });
  await markChangesSynced((await pending()).map(({ id }) => id));
  await deleteSyncedChangesOlderThan('3000');
  expect(await db.rows('SELECT entityId FROM change_log')).toEqual([{ entityId: 'with file' }]);
  await softDeleteAttachment('a');
  await deleteSyncedChangesOlderThan('3000');
  expect(await db.rows('SELECT entityId FROM change_log')).toEqual([]);
});

test("a list's change holds the owner's values, and no sort mode that others would not know", () => {
  const list: List = { id: 'l', list: 'Work', color: '#222222', ownerColor: '#111111', sortMode: 'byMood' };

  expect(listFieldsPayload(list, ['color'])).toEqual({ color: '#111111' });
  expect(listFieldsPayload(list, ['sortMode'])).toEqual({});
  expect(listFieldsPayload({ ...list, sortMode: null }, ['sortMode'])).toEqual({
    sortMode: null,
    sortModeUpdatedAt: null,
  });
});
