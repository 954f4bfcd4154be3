import { expect, test } from 'vitest';
import {
  followScale,
  pinchProgress,
  pinchScrub,
  pinchTarget,
  type ScaleTrail,
  scaleVelocity,
  thresholdCrossing,
} from './yearPinch';

const RATIO = 105.33 / 390;

test.each([
  [0, 0.8, 0.274],
  [0, 0.5, 0.685],
  [1, 2, 0.63],
  [1, 3, 0.26],
])('a pinch from %i by %f stands at %f', (start, scale, progress) => {
  expect(pinchProgress(start, scale, RATIO)).toBeCloseTo(progress, 2);
});

test('past both ends it gives like a rubber band', () => {
  expect(pinchScrub(2).progress).toBeCloseTo(1.0846, 3);
  expect(pinchScrub(-0.1)).toMatchObject({ progress: 0 });
  expect(pinchScrub(-0.1).stretch).toBeCloseTo(0.0355, 3);
});

test('a slow release follows where it was heading, a flick its direction', () => {
  expect(pinchTarget(0.45, 0.3, 284)).toBe(1);
  expect(pinchTarget(0.45, 0, 284)).toBe(0);
  expect(pinchTarget(0.9, -3, 284)).toBe(0);
});

test('the middle is felt once each time it is passed', () => {
  let crossed = false;
  const fired = [0.5, 0.55, 0.6, 0.5, 0.45, 0.56].filter((progress) => {
    const next = thresholdCrossing(crossed, 0, progress);
    crossed = next.crossed;
    return next.fire;
  });
  expect(fired).toEqual([0.55, 0.56]);
});

test('the speed is that of the last moments, and none for fingers that rest', () => {
  let trail: ScaleTrail = [];
  for (const [at, scale] of [
    [0, 1],
    [100, 2],
    [140, 1.8],
    [180, 1.6],
  ])
    trail = followScale(trail, at, scale);
  expect(scaleVelocity(trail, 190)).toBeCloseTo(-5);
  expect(scaleVelocity(trail, 300)).toBe(0);
  expect(scaleVelocity(trail.slice(-1), 190)).toBe(0);
});
