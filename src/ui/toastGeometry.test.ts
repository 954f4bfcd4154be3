import { expect, test } from 'vitest';
import * as geometry from './toastGeometry';

test.each([
  { case: 'a flick from near the middle', axis: 'x', offset: 10, velocity: 900, size: 300, expected: 'right' },
  { case: 'a flick back from far out', axis: 'x', offset: 200, velocity: -900, size: 300, expected: 'left' },
  { case: 'a slow push past half', axis: 'x', offset: 100, velocity: 300, size: 300, expected: 'right' },
  { case: 'a short pull up', axis: 'y', offset: -20, velocity: -100, size: 100, expected: null },
  { case: 'a fling down', axis: 'y', offset: 90, velocity: 2000, size: 100, expected: null },
] as const)('$case', ({ axis, offset, velocity, size, expected }) => {
  expect(geometry.swipeExitFor(axis, offset, velocity, size)).toBe(expected);
});

test('a pull away from the exit gives way, the way out follows the finger', () => {
  expect(geometry.dragOffsetFor('y', 100, 200)).toBeCloseTo(43.14, 2);
  expect(geometry.dragOffsetFor('y', -100, 200)).toBe(-100);
  expect(geometry.dragAxisFor(-5, 5)).toBe('y');
});

test('dots beyond the most become a number', () => {
  expect(geometry.summaryDotsFor(11)).toEqual({ dots: 8, overflow: 3 });
  expect(geometry.summaryDotsFor(-1)).toEqual({ dots: 0, overflow: 0 });
});
