import { expect, test } from 'vitest';
import { objectMove, positionsToOrder, sortableSlot } from './sortable';

test('moving an item shifts those between', () => {
  const map = { a: 0, b: 1, c: 2, d: 3 };
  expect(objectMove(map, 0, 2)).toEqual({ a: 2, b: 0, c: 1, d: 3 });
  expect(objectMove(map, 3, 1)).toEqual({ a: 0, b: 2, c: 3, d: 1 });
  expect(positionsToOrder({ a: 2, b: 0, c: 1 })).toEqual(['b', 'c', 'a']);
});

test.each([
  ['a pinned item', { isPinned: true }, 0, 1],
  ['an open item', {}, 3, 4],
  ['a completed item', {}, 7, 8],
])('%s dragged far down stops at the end of its section', (_, item, start, expected) => {
  const sections = { isPinned: false, pinned: 2, incomplete: 5, items: 9, ...item };
  expect(sortableSlot(5000, 50, start, sections)).toBe(expected);
});
