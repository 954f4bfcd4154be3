import { expect, test } from 'vitest';
import { deniedSwipeGive, deniedSwipeHapticSide, deniedSwipeTravel, deniedSwipeTurnsPage } from './deniedSwipe';
import { rebasesFilterIndicator, resolveFilterTarget } from './filterSwipeTarget';
import { pagerReleaseVelocity } from './releaseVelocity';

test.each([
  { swipe: '69 px left', progress: 69 / 280, base: 0, velocity: 0, target: 0 },
  { swipe: '70 px left', progress: 70 / 280, base: 0, velocity: 0, target: 1 },
  { swipe: '70 px right', progress: 1 - 70 / 280, base: 1, velocity: 0, target: 1 },
  { swipe: '71 px right', progress: 1 - 71 / 280, base: 1, velocity: 0, target: 0 },
  { swipe: 'a flick left', progress: 0.1, base: 0, velocity: -500, target: 1 },
  { swipe: 'a flick right', progress: 0.1, base: 0, velocity: 500, target: 0 },
  { swipe: 'a flick past the last filter', progress: 3.3, base: 3, velocity: -500, target: 3 },
])('$swipe lands on filter $target', ({ progress, base, velocity, target }) => {
  expect(resolveFilterTarget(progress, base, 3, velocity, 400, 280)).toBe(target);
});

test('the indicator jumps only when the same filter moved', () => {
  expect(rebasesFilterIndicator({ id: 'a', index: 1 }, 'a', 2)).toBe(true);
  expect(rebasesFilterIndicator({ id: 'a', index: 1 }, 'b', 2)).toBe(false);
  expect(rebasesFilterIndicator(null, 'a', 2)).toBe(false);
});

test('a refused swipe gives ever less and can be taken up again', () => {
  expect(deniedSwipeGive(-100)).toBeCloseTo(-31.18, 2);
  expect(deniedSwipeTravel(deniedSwipeGive(400))).toBeCloseTo(400);
  expect(deniedSwipeTravel(72)).toBeCloseTo(deniedSwipeTravel(71.928));
});

test.each([
  [31, 0, 0],
  [32, 0, 1],
  [10, 1, 1],
  [-1, 1, 0],
  [-40, 1, -1],
])('at %i px with side %i felt, the side is %i', (translation, held, side) => {
  expect(deniedSwipeHapticSide(translation, held)).toBe(side);
});

test.each([
  [150, 0, false],
  [200, 0, true],
  [10, 500, true],
  [0, -500, false],
  [-1, -500, true],
])('a release at %i px and %i px/s would turn the page: %s', (translation, velocity, turns) => {
  expect(deniedSwipeTurnsPage(translation, velocity, 400, 400)).toBe(turns);
});

test('a release never throws the strip past its page', () => {
  const spring = { stiffness: 180, mass: 0.2 };
  expect(pagerReleaseVelocity(5000, 0, 100, spring)).toBeCloseTo(3000);
  expect(pagerReleaseVelocity(-5000, 50, 50, spring)).toBeCloseTo(0);
});
