import { expect, test } from 'vitest';
import { positionsWithout, rowAtSlot, rowsWithEntry } from './cellPositions';

test('a row that goes closes its gap, and a view has one entry whatever it shows', () => {
  const positions = { a: 1, b: 0, c: 2 };
  expect(positionsWithout(positions, 'b')).toEqual({ a: 0, c: 1 });
  expect(positionsWithout(positions, 'x')).toBe(positions);

  const rows = [...'ab'].map((id, home) => ({ key: home, id, home }));
  const reused = rowsWithEntry(rows, { key: 0, id: 'x', home: 2 });
  expect(reused.map(({ id }) => id)).toEqual(['b', 'x']);
  expect(rowAtSlot(reused, positions, 0)?.id).toBe('b');
  expect(rowAtSlot(reused, positions, 2)?.id).toBe('x');
});
