import { expect, test } from 'vitest';
import { cellsFor } from './recycledCells';

/** Rows by their ids; a capital letter stands for another kind. */
const rowsOf = (ids: string) => [...ids].map((id) => ({ id, kind: id < 'a' ? 'note' : 'task' }));

test.each([
  ['scrolled down', 'abcd', 'cdef', '2301'],
  ['scrolled up', 'cdef', 'abcd', '4501'],
  ['scrolled down to rows of two kinds', 'aBcd', 'cdEf', '2310'],
  ['scrolled to rows of another kind', 'abcd', 'cdEF', '2345'],
  ['scrolled far', 'abcd', 'efgh', '0123'],
  ['in another order', 'abcd', 'badc', '1032'],
  ['with a new row among the others', 'abcd', 'abxc', '0142'],
])('the cells of a list %s', (_, before, after, keys) => {
  let next = 0;
  const newKey = () => next++;
  const first = cellsFor([], rowsOf(before), newKey);
  const second = cellsFor(first, rowsOf(after), newKey);
  expect(second.map(({ id }) => id).join('')).toBe(after);
  expect(second.map(({ key }) => key).join('')).toBe(keys);
  expect(cellsFor(second, rowsOf(after), newKey)).toBe(second);
});
