import { expect, test } from 'vitest';
import { openTestDatabase } from '../../tests/testDatabase';
import { manyRowsUpdate } from './manyRows';

test('each row gets its own values, whether others share them or not', async () => {
  const db = await openTestDatabase();
  for (const id of ['a', 'b', 'other'])
    await db.insert('bookmarks', { id, dateString: '2026-12-24', createdDate: '', updatedDate: 'old', listId: 'old' });
  const update = async (rows: Parameters<typeof manyRowsUpdate>[1]) => {
    await db.run(...manyRowsUpdate('bookmarks', rows));
    return (await db.rows('SELECT id, listId, updatedDate FROM bookmarks ORDER BY id')).map(Object.values);
  };
  const untouched = ['other', 'old', 'old'];

  expect(
    await update([
      { id: 'b', listId: null, updatedDate: 'new' },
      { id: 'a', listId: 'home', updatedDate: 'new' },
    ]),
  ).toEqual([['a', 'home', 'new'], ['b', null, 'new'], untouched]);
  expect(
    await update([
      { id: 'a', listId: 'work', updatedDate: 'newer' },
      { id: 'b', listId: 'work', updatedDate: 'newer' },
    ]),
  ).toEqual([['a', 'work', 'newer'], ['b', 'work', 'newer'], untouched]);
});
