import { expect, test } from 'vitest';
import { modeSwipeTarget, modeUnderFinger, modeVelocity } from './modeSwipe';

const SPAN = 80;

test.each([
  { finger: 'half way to video', start: 0, moved: -40, place: 0.5 },
  { finger: 'a whole span past video', start: 1, moved: -80, place: 1.355 },
  { finger: 'far past video', start: 1, moved: -8000, place: 1.982 },
  { finger: 'a whole span past photo', start: 0, moved: 80, place: -0.355 },
  { finger: 'before the words were measured', start: 0.3, moved: -40, place: 0.3, span: 0 },
])('a finger $finger', ({ start, moved, place, span = SPAN }) => {
  expect(modeUnderFinger(start, moved, span)).toBeCloseTo(place, 3);
});

test.each([
  { release: 'just short of half way', value: 0.45, velocityX: 0, mode: 0 },
  { release: 'past half way', value: 0.55, velocityX: 0, mode: 1 },
  { release: 'as a flick', value: 0.2, velocityX: -800, mode: 1 },
  { release: 'thrown back', value: 0.8, velocityX: 800, mode: 0 },
  { release: 'that ends on the middle', value: 0.3, velocityX: -SPAN, mode: 1 },
])('a swipe released $release', ({ value, velocityX, mode }) => {
  expect(modeSwipeTarget(value, modeVelocity(velocityX, SPAN))).toBe(mode);
});
