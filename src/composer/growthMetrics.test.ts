import { expect, test } from 'vitest';
import { controlsRowFor, oneLineHeightFor, pillGrowthTarget } from './growthMetrics';

test.each([
  { what: 'at rest', live: false, height: 90, row: true, growth: 0 },
  { what: 'with three lines and a row of controls', live: true, height: 90, row: true, growth: 74 },
  { what: 'no further than four lines', live: true, height: 200, row: false, growth: 60 },
  { what: 'before the field was measured', live: true, height: 0, row: true, growth: 34 },
])('the pill grows $what', ({ live, height, row, growth }) => {
  expect(pillGrowthTarget(live, height, row, 50)).toBe(growth);
});

test.each([
  { height: 70, lines: 2, box: 50 },
  { height: 110, lines: 4, box: null },
  { height: 110, lines: 1, box: 110 },
  { height: 0, lines: 1, box: null },
  { height: 50, lines: 0, box: null },
])('$lines lines of $height give a line box of $box', ({ height, lines, box }) => {
  expect(oneLineHeightFor(height, lines)).toBe(box);
});

test('the row of controls takes whole points', () => {
  expect([50, 51, 56].map((box) => controlsRowFor(box))).toEqual([34, 35, 37]);
});
