import { expect, test } from 'vitest';
import { touchedRegion } from './touchedRegion';

test.each([
  ['the checkbox edge', 'task', 12, 8, 'checkbox'],
  ['beside the checkbox', 'task', 11.9, 8, 'surface'],
  ['the edge of the label', 'bookmark', 128, 10, 'label'],
  ['beside the label', 'bookmark', 129, 10, 'surface'],
  ["a note's dot", 'note', 30, 30, 'surface'],
] as const)('a touch on %s', (_, _kind, x, y, region) => {
  expect(touchedRegion({ _kind }, x, y, { width: 100, height: 16 })).toBe(region);
});
