import { expect, test } from 'vitest';
import { droppedOrder, steppedOrder } from './sortableOrder';

const items = (ids: string) => [...ids].map((id) => ({ id }));
const text = (order: Array<{ id: string }> | null) => order?.map(({ id }) => id).join('');

test('a drop keeps what came meanwhile and forgets what went', () => {
  const positions = { c: 0, a: 1, b: 2 };
  expect(text(droppedOrder(items('abc'), positions))).toBe('cab');
  expect(text(droppedOrder(items('axbc'), positions))).toBe('cxab');
  expect(text(droppedOrder(items('ac'), positions))).toBe('ca');
});

test.each([
  ['b', -1, 'bac'],
  ['b', 1, 'acb'],
  ['a', -1, undefined],
  ['c', 1, undefined],
  ['x', 1, undefined],
] as const)('a step of %s by %i gives %s', (id, by, expected) => {
  expect(text(steppedOrder(items('abc'), id, by))).toBe(expected);
});
