import { expect, test } from 'vitest';
import { objectMove, positionsToOrder } from './sortable';

test('moving an item shifts those between', () => {
  const map = { a: 0, b: 1, c: 2, d: 3 };
  expect(objectMove(map, 0, 2)).toEqual({ a: 2, b: 0, c: 1, d: 3 });
  expect(objectMove(map, 3, 1)).toEqual({ a: 0, b: 2, c: 3, d: 1 });
  expect(positionsToOrder({ a: 2, b: 0, c: 1 })).toEqual(['b', 'c', 'a']);
});
