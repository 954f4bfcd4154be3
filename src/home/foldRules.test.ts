import { expect, test } from 'vitest';
import { foldSideCrossed, foldUnderFinger, releasedFold } from './foldRules';

test.each([
  ['inside it is the finger', 0.4, 0.4],
  ['below the grid it runs ahead, then lags', -0.1, -0.1225],
  ['far below the grid', -0.4, -0.2449],
  ['just beyond the row', 1.02, 1.02],
  ['far beyond the row', 1.5, 1.1],
])('the fold under a finger: %s', (_name, raw, shown) => {
  expect(foldUnderFinger(raw)).toBeCloseTo(shown, 4);
});

test.each([
  ['half-way at rest opens the grid', 0.5, 0, 0],
  ['past half-way folds', 0.51, 0, 1],
  ['a flick down opens however short it was', 0.99, 501, 0],
  ['just too slow for a flick', 0.99, 500, 1],
  ['a flick up folds', 0.01, -501, 1],
])('release: %s', (_name, fold, velocity, target) => {
  expect(releasedFold(fold, velocity)).toBe(target);
});

test('the half-way tick does not flutter around the middle', () => {
  const sides = [0.5, 0.57, 0.58, 0.5, 0.43, 0.42, 0.5];
  let side = 0;
  expect(sides.map((fold) => (side = foldSideCrossed(fold, side)))).toEqual([0, 0, 1, 1, 1, 0, 0]);
});
