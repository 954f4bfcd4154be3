import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { demoteRejectedRows, dropLeftListLocally, reconcileAfterFullPull } from './fullPullRepairs';

const AT = '2026-03-10T08:00:00.000Z';
const NOW = '2026-03-12T07:30:00.000Z';
const dated = { dateString: '2026-03-10', createdDate: AT, updatedDate: AT };

let db: TestDatabase;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
  vi.spyOn(console, 'info').mockImplementation(() => {});
  db = await openTestDatabase();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const unsent = (entityType: string, entityId: string) =>
  db.insert('change_log', { entityType, entityId, operation: 'update', payload: '{}', clientTimestamp: AT });
const living = async (table: string) =>
  (await db.rows(`SELECT id FROM ${table} WHERE deletedAt IS NULL ORDER BY id`)).map(({ id }) => id);

test("a refused row loses to the service's version, unless a newer change waits", async () => {
  const done = { ...dated, completed: 1, completedDate: AT, completedUpdatedAt: AT, pinned: 1, pinnedUpdatedAt: AT };
  await db.insert('tasks', { id: 'refused', text: 'Call', ...done });
  await db.insert('tasks', { id: 'edited', ...done });
  await unsent('task', 'edited');

  const refused = ['refused', 'edited', ''].map((entityId) => ({ entityType: 'task', entityId }));
  expect(await demoteRejectedRows([...refused, { entityType: 'settings', entityId: '1' }])).toBe(1);

  expect(await db.row('tasks', 'refused')).toMatchObject({
    text: 'Call',
    updatedDate: '1970-01-01T00:00:00.000Z',
    completed: 1,
    completedDate: AT,
    completedUpdatedAt: null,
    pinned: 0,
    pinnedUpdatedAt: null,
  });
  expect(await db.row('tasks', 'edited')).toMatchObject(done);
});

test('every kind that can be refused is demoted', async () => {
  await db.insert('notes', { id: 'x', ...dated, archivedDate: AT });
  await db.insert('bookmarks', { id: 'x', ...dated, sortKeyUpdatedAt: AT });
  await db.insert('lists', { id: 'x', list: 'Work', sortMode: 'created' });
  const refused = ['note', 'bookmark', 'list'].map((entityType) => ({ entityType, entityId: 'x' }));
  expect(await demoteRejectedRows(refused)).toBe(3);
  expect(await db.row('notes', 'x')).toMatchObject({ archivedDate: null });
  expect(await db.row('bookmarks', 'x')).toMatchObject({ sortKeyUpdatedAt: null });
  expect(await db.row('lists', 'x')).toMatchObject({ list: 'Work', sortMode: null });
});

test('after a full pull the rows that it did not bring go, but none with unsent changes', async () => {
  await db.run('BEGIN');
  for (let index = 0; index < 450; index++) await db.insert('tasks', { id: `old${index}`, ...dated });
  await db.run('COMMIT');
  for (const id of ['sent', 'edited']) await db.insert('tasks', { id, ...dated });
  await db.insert('tasks', { id: 'gone', ...dated, deletedAt: AT });
  await db.insert('notes', { id: 'note', ...dated });
  await db.insert('bookmarks', { id: 'bookmark', ...dated });
  await unsent('task', 'edited');

  expect(await reconcileAfterFullPull({ task: new Set(['sent']), bookmark: new Set() })).toBe(451);

  expect(await living('tasks')).toEqual(['edited', 'sent']);
  expect(await db.row('tasks', 'gone')).toMatchObject({ deletedAt: AT });
  expect(await living('notes')).toEqual(['note']);
  expect(await living('bookmarks')).toEqual([]);
  expect(await living('lists')).toHaveLength(3);
});

test('a list that was left goes with all that it holds', async () => {
  await db.insert('lists', { id: 'l', list: 'Trip' });
  await db.insert('tasks', { id: 'in', ...dated, listId: 'l' });
  await db.insert('tasks', { id: 'gone', ...dated, listId: 'l', deletedAt: AT });
  await db.insert('tasks', { id: 'out', ...dated });
  await db.insert('notes', { id: 'n', ...dated, listId: 'l' });
  await db.insert('bookmarks', { id: 'b', ...dated, listId: 'l' });

  await dropLeftListLocally('l');

  expect(await living('tasks')).toEqual(['out']);
  expect(await db.row('tasks', 'gone')).toMatchObject({ deletedAt: AT });
  expect([...(await living('notes')), ...(await living('bookmarks'))]).toEqual([]);
  expect(await db.row('lists', 'l')).toMatchObject({ deletedAt: NOW });
  expect(await db.rows('SELECT * FROM change_log')).toEqual([]);
});
