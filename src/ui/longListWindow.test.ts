import { expect, test } from 'vitest';
import { itemsWithin, topsOf } from './longListWindow';

const tops = topsOf([50, 100, 0, 50, 200]);

test.each([
  { band: 'the top', from: -600, to: 60, items: [0, 1] },
  { band: 'the middle', from: 50, to: 151, items: [1, 2, 3] },
  { band: 'the edge of an item', from: 150, to: 150, items: [3] },
  { band: 'the end', from: 390, to: 2000, items: [4] },
  { band: 'beyond the end', from: 400, to: 2000, items: [] },
])('items within $band', ({ from, to, items }) => {
  const { first, end } = itemsWithin(tops, from, to);
  expect(Array.from({ length: end - first }, (_, index) => first + index)).toEqual(items);
});

test('an empty list has none', () => {
  expect(itemsWithin(topsOf([]), 0, 900)).toEqual({ first: 0, end: 0 });
});
