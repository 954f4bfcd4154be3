import { expect, test } from 'vitest';
import { compareListSortKeys, firstWritableList, planListMove, sortKeyAtEnd } from './listOrder';

const lists = [
  { id: 'a', sortKey: 'a1' },
  { id: 'b', sortKey: 'a9', userSortKey: 'a2' },
  { id: 'c', sortKey: 'a3' },
];
const isPersonal = ({ userSortKey }: { userSortKey?: string }) => !!userSortKey;

/** The lists as they stand once the writes have been carried out. */
function orderAfter(rows: typeof lists, id: string, index: number): string {
  const writes = new Map(planListMove(rows, id, index, isPersonal).map((write) => [write.id, write]));
  const written = rows.map((row) => {
    const write = writes.get(row.id);
    return write ? { ...row, [write.personal ? 'userSortKey' : 'sortKey']: write.sortKey } : row;
  });
  return written
    .sort(compareListSortKeys)
    .map((row) => row.id)
    .join('');
}

test.each([
  { move: 'to the front', id: 'c', index: 0, order: 'cab', writes: 1 },
  { move: 'beyond the end', id: 'a', index: 99, order: 'bca', writes: 1 },
  { move: 'of a shared list by its personal key', id: 'b', index: 2, order: 'acb', writes: 1 },
  { move: 'to its own place', id: 'b', index: 1, order: 'abc', writes: 0 },
  { move: 'of an unknown list', id: 'x', index: 1, order: 'abc', writes: 0 },
])('a move $move', ({ id, index, order, writes }) => {
  expect(orderAfter(lists, id, index)).toBe(order);
  expect(planListMove(lists, id, index, isPersonal)).toHaveLength(writes);
});

test.each([
  { neighbours: 'without a key', keys: ['a1', '', 'a3'] },
  { neighbours: 'with the same key', keys: ['a1', 'a1', 'a3'] },
  { neighbours: 'out of order', keys: ['a2', 'a1', 'a3'] },
  { neighbours: 'with a malformed key', keys: ['a1', 'b', 'c'] },
  { neighbours: 'with a sign that keys do not have', keys: ['a1', 'a1 b', 'a3'] },
])('a move between lists $neighbours gives all of them new keys', ({ keys }) => {
  const rows = ['a', 'b', 'c'].map((id, index) => ({ id, sortKey: keys[index] }));

  expect(orderAfter(rows as typeof lists, 'c', 1)).toBe('acb');
  expect(planListMove(rows, 'c', 1, () => false)).toHaveLength(3);
});

test('a new list goes after all others, by the keys that show', () => {
  expect(sortKeyAtEnd(lists) > 'a3').toBe(true);
  expect(sortKeyAtEnd([{ sortKey: null }])).toBe(sortKeyAtEnd([]));
  expect(sortKeyAtEnd([{ sortKey: 'a1' }, { sortKey: 'z' }]) > 'a1').toBe(true);
});

type People = Record<string, string>;

test.each<{ lists: string; roles: People; owners?: People; goesTo?: string }>([
  { lists: 'their own', roles: {}, goesTo: 'a' },
  { lists: 'somebody else’s in front', roles: { a: 'editor', b: 'viewer' }, goesTo: 'c' },
  { lists: 'somebody else’s that no role tells of yet', owners: { a: 'ona' }, roles: {}, goesTo: 'b' },
  { lists: 'none of their own', roles: { a: 'editor', b: 'editor', c: 'viewer' } },
])('what has no chosen list, of who has $lists, goes to $goesTo', ({ roles, owners = {}, goesTo }) => {
  const owned = lists.map((list) => ({ ...list, ownerId: owners[list.id] }));
  expect(firstWritableList(owned, roles)?.id).toBe(goesTo);
});
