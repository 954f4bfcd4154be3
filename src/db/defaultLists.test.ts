import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { dedupDefaultLists, deleteSeededDefaults, restoreSeeds } from './defaultLists';

const AT = '2026-03-10T08:00:00.000Z';
const NOW = '2026-03-12T07:30:00.000Z';
const dated = { dateString: '2026-03-10', createdDate: AT, updatedDate: AT };

let db: TestDatabase;
let seeded: Record<string, string>;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
  vi.spyOn(console, 'info').mockImplementation(() => {});
  db = await openTestDatabase();
  seeded = Object.fromEntries((await db.rows('SELECT id, list FROM lists')).map(({ id, list }) => [list, id]));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const changes = async () =>
  (await db.rows('SELECT * FROM change_log ORDER BY id')).map(({ entityId, operation, payload, clientTimestamp }) => ({
    entityId,
    operation,
    clientTimestamp,
    payload: JSON.parse(payload),
  }));
const listNames = async () => (await db.rows('SELECT list FROM lists ORDER BY list')).map(({ list }) => list);

describe('folding the seeded lists', () => {
  test('moves what they hold to the list of the same name and tells the service of each item', async () => {
    await db.insert('lists', { id: 'own', list: ' work ' });
    const listId = seeded.Work;
    await db.insert('tasks', { id: 't', text: 'Call', ...dated, listId, assigneeUserIds: '["u"]' });
    await db.insert('tasks', { id: 'free', ...dated, listId, assigneesUpdatedAt: AT });
    await db.insert('tasks', { id: 'gone', ...dated, listId, deletedAt: AT });
    await db.insert('notes', { id: 'n', title: 'Plan', ...dated, listId, bodyCrdt: 'AAA=' });
    await db.insert('bookmarks', { id: 'b', ...dated, listId });

    await dedupDefaultLists();

    expect(await listNames()).toEqual([' work ', 'Groceries', 'Personal']);
    const moved = { listId: 'own', updatedDate: NOW };
    expect(await db.row('tasks', 't')).toMatchObject({ ...moved, assigneeUserIds: null, assigneesUpdatedAt: NOW });
    expect(await db.row('tasks', 'free')).toMatchObject({ ...moved, assigneesUpdatedAt: AT });
    expect(await db.row('tasks', 'gone')).toMatchObject({ listId, updatedDate: AT });
    expect(await changes()).toMatchObject(
      ['t', 'free', 'n', 'b'].map((entityId) => ({
        entityId,
        operation: 'update',
        clientTimestamp: NOW,
        payload: { ...moved, deletedAt: null },
      })),
    );
    expect((await changes())[0].payload).toMatchObject({ text: 'Call', assigneeUserIds: [] });
    expect((await changes())[2].payload).not.toHaveProperty('bodyCrdt');
  });

  test('keeps the list that the user chose for new items, also on other phones', async () => {
    await db.insert('lists', { id: 'own', list: 'Work' });
    await db.run('UPDATE settings SET defaultListIdMobile = ?', [seeded.Work]);

    await dedupDefaultLists();

    expect(await db.row('settings', 1)).toMatchObject({ defaultListIdMobile: 'own' });
    expect(await changes()).toMatchObject([{ entityId: '1', payload: { defaultListIdMobile: 'own', updatedAt: NOW } }]);
  });

  test("never moves anything into somebody else's list", async () => {
    await db.insert('lists', { id: 'theirs', list: 'Work', ownerId: 'u' });
    await db.insert('tasks', { id: 't', ...dated, listId: seeded.Work });

    await dedupDefaultLists();

    expect(await db.row('tasks', 't')).toMatchObject({ listId: seeded.Work });
    expect(await changes()).toEqual([]);
  });
});

test('beside an account’s lists, those in use become ordinary and the other seeds go', async () => {
  await db.insert('notes', { id: 'n', title: 'Milk', ...dated, listId: seeded.Groceries });
  await db.insert('bookmarks', { id: 'b', ...dated, listId: seeded.Personal });

  await deleteSeededDefaults();

  expect(await db.rows('SELECT list, isDefault, translationKey FROM lists ORDER BY sortKey')).toEqual([
    { list: 'Personal', isDefault: 0, translationKey: 'personal' },
    { list: 'Groceries', isDefault: 0, translationKey: 'groceries' },
  ]);
  expect(await changes()).toEqual([
    expect.objectContaining({ entityId: seeded.Personal, operation: 'insert' }),
    {
      entityId: seeded.Groceries,
      operation: 'insert',
      clientTimestamp: NOW,
      payload: {
        list: 'Groceries',
        color: '#FCBB2C',
        sortKey: 'a2',
        sortKeyUpdatedAt: NOW,
        hiddenFromAll: false,
        deletedAt: null,
      },
    },
  ]);
});

describe('after the first sync with an account', () => {
  const counted = async (table: string, condition: string) =>
    (await db.rows(`SELECT COUNT(*) AS n FROM ${table} WHERE ${condition}`))[0].n;

  test('the phone has the presets again that nobody has changed, and its first lists speak its language', async () => {
    await deleteSeededDefaults();
    await db.run('DELETE FROM schedule_options');
    await db.insert('schedule_options', { id: 'theirs', text: 'In 20min', type: 'offset', offset: 1200 });
    await db.insert('lists', { id: 'first', list: 'Work' });
    await db.insert('lists', { id: 'shared', list: 'Personal', ownerId: 'u' });

    expect(await restoreSeeds()).toBe(true);
    expect(await restoreSeeds()).toBe(false);
    expect(await counted('schedule_options', 'sortKey IS NOT NULL')).toBe(7);
    expect(await db.rows('SELECT id, translationKey FROM lists ORDER BY id')).toEqual([
      { id: 'first', translationKey: 'work' },
      { id: 'shared', translationKey: null },
    ]);
  });

  test('presets that the user deleted stay deleted', async () => {
    await db.run('UPDATE schedule_options SET deletedAt = ?', [AT]);
    expect(await restoreSeeds()).toBe(false);
    expect(await counted('schedule_options', 'deletedAt IS NULL')).toBe(0);
  });
});
