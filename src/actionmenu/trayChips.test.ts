import { expect, test } from 'vitest';
import { trayCellWidth, trayRevealRight, traySettleLeft } from './trayChips';

const viewport = 390;

test.each([
  { cell: 'half open', index: 6, full: 200, open: 0.5, expected: 50 },
  { cell: 'open', index: 6, full: 200, open: 1, expected: 130 },
  { cell: 'swinging past its width', index: 6, full: 200, open: 1.1, expected: 130 },
  { cell: 'wider than the strip: its left end stays in view', index: 9, full: 400, open: 1, expected: 432 },
  { cell: 'in view as it is', index: 0, full: 200, open: 1, expected: 0 },
])('the strip follows a cell $cell', ({ expected, index, full, open }) => {
  expect(trayRevealRight({ index, full, open, viewport })).toBe(expected);
});

test.each([
  { after: 'another cell opens further left', index: 3, count: 5, full: 200, expected: 34 },
  { after: 'all shut, with more people than fit', index: -1, count: 10, full: 0, expected: null },
  { after: 'all shut, with everybody in view', index: -1, count: 5, full: 0, expected: 0 },
])('scrolled by 100, $after', ({ expected, index, count, full }) => {
  expect(traySettleLeft({ index, count, full, scrollX: 100, viewport })).toBe(expected);
});

test('a cell that is not measured yet stays shut, and none gets narrower than shut', () => {
  expect(trayCellWidth(0, 1)).toBe(48);
  expect(trayCellWidth(200, -0.1)).toBe(48);
  expect(trayCellWidth(200, 1)).toBe(208);
});
