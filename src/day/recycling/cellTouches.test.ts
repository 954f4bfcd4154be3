import { expect, test } from 'vitest';
import { resolveRowTouch, rowSlotAt, rowsInSlotOrder } from './cellTouches';

const rows = [
  { id: 't', _kind: 'task' },
  { id: 'b', _kind: 'bookmark' },
  { id: 'n', _kind: 'note' },
];
const page = { rows, rowHeight: 60, checkboxSize: 26, labelSizeOf: () => ({ width: 100, height: 16 }) };

test.each([
  ['the checkbox edge', 12, 8, 't', 'checkbox'],
  ['beside the checkbox', 11.9, 8, 't', 'surface'],
  ['the row boundary', 128, 60 + 10, 'b', 'label'],
  ['beside the label', 129, 60 + 10, 'b', 'surface'],
  ["a note's dot", 30, 150, 'n', 'surface'],
])('a touch on %s', (_, x, y, id, region) => {
  expect(resolveRowTouch({ ...page, x, y })).toMatchObject({ row: { id }, region });
});

test('a touch goes through a folding row to the one that moves up', () => {
  const moving = { folding: new Set(['t']), offsets: new Map([['b', -30]]) };
  expect(resolveRowTouch({ ...page, ...moving, x: 200, y: 20 })).toBeNull();
  expect(resolveRowTouch({ ...page, ...moving, x: 200, y: 40 })?.row.id).toBe('b');
  expect([rowSlotAt(180, 60, 3), rowSlotAt(Number.NaN, 60, 3), rowSlotAt(59.9, 60, 3)]).toEqual([-1, -1, 0]);
});

test('a broken position map changes nothing', () => {
  expect(rowsInSlotOrder(rows, { t: 2, b: 0, n: 1 }).map(({ id }) => id)).toEqual(['b', 'n', 't']);
  for (const positions of [
    { t: 0, b: 0, n: 1 },
    { t: 0, b: 1, n: 3 },
    { t: 0, b: 1 },
  ])
    expect(rowsInSlotOrder(rows, positions as Record<string, number>)).toBe(rows);
});
