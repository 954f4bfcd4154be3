import { expect, test } from 'vitest';
import { boxesInRow } from './barValues';
import { dropIndexFor, restTravelFor, roomShiftFor } from './pillReorder';

const order = ['10', 'a', 'b', 'c', 'd'];
const widths = { 10: 60, a: 80, b: 120, c: 50, d: 90 };
const layouts = boxesInRow(order, widths);

test.each([
  { activeId: 'a', travel: 0, to: 1 },
  { activeId: 'a', travel: 107, to: 1 },
  { activeId: 'a', travel: 109, to: 2 },
  { activeId: 'a', travel: 900, to: 4 },
  { activeId: 'd', travel: -900, to: 1 },
  { activeId: 'c', travel: -60, to: 3 },
  { activeId: null, travel: 50, to: -1 },
  { activeId: '10', travel: 200, to: -1 },
  { activeId: 'gone', travel: 200, to: -1 },
])('$activeId dragged by $travel drops at $to', ({ activeId, travel, to }) => {
  expect(dropIndexFor({ order, layouts, activeId }, travel)).toBe(to);
});

test.each([
  ['a', 4],
  ['d', 1],
  ['b', 3],
  ['c', 2],
  ['b', 2],
] as const)('%s dropped at %i rests where the new order has it, and so do the others', (activeId, to) => {
  const without = order.filter((id) => id !== activeId);
  const after = boxesInRow(without.toSpliced(to, 0, activeId), widths);
  const drag = { order, layouts, activeId };

  expect(layouts[activeId].x + restTravelFor(drag, to)).toBe(after[activeId].x);
  for (const id of without) expect(layouts[id].x + roomShiftFor(drag, order.indexOf(id), to)).toBe(after[id].x);
});
