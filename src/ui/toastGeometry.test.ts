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

test('the card grows out of the island', () => {
  expect(geometry.islandFor(47, 390)).toBeNull();
  expect(geometry.islandFor(62, 390)).toMatchObject({ y: 14 });
  const island = geometry.islandFor(59, 390)!;
  expect(island).toEqual({ x: 135, y: 11, width: 120, height: 36 });
  const card = geometry.islandCardFor(island, 390, 319);
  expect(card).toEqual({ x: 11, y: 10.5, width: 368, height: 319 });
  expect(geometry.islandMorphFor(island, card, 0)).toEqual({ ...island, radius: 18 });
  expect(geometry.islandMorphFor(island, card, 1)).toEqual({ ...card, radius: 44 });
  expect(geometry.islandMorphFor(island, { ...card, height: 60 }, 1).radius).toBe(30);
  expect([0.4, 0.7, 1].map(geometry.islandContentOpacityFor)).toEqual([0, expect.closeTo(0.5), 1]);
});

test('a swipe pushes the card back into the island, a pull stretches it', () => {
  const island = geometry.islandFor(59, 390)!;
  const card = geometry.islandCardFor(island, 390, 319);
  const travel = geometry.islandSwipeTravelFor(island, card);
  const pushed = geometry.islandMorphFor(island, card, geometry.islandExpansionFor(-100, travel));
  // The card's lower edge stays under the finger.
  expect(pushed.y + pushed.height).toBeCloseTo(card.y + card.height - 100);
  expect(geometry.islandExpansionFor(-travel - 50, travel)).toBe(0);
  expect(geometry.islandExpansionFor(30, travel)).toBe(1);
  expect(geometry.islandMorphFor(island, card, 1, 30)).toMatchObject({ y: card.y, height: card.height + 30 });
});

test('dots beyond the most become a number', () => {
  expect(geometry.summaryDotsFor(11)).toEqual({ dots: 8, overflow: 3 });
  expect(geometry.summaryDotsFor(-1)).toEqual({ dots: 0, overflow: 0 });
});
