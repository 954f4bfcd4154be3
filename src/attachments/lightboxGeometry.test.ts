import { expect, test } from 'vitest';
import {
  closeVelocity,
  containFrame,
  coverTransform,
  dragPose,
  dragPoseAt,
  heroTransforms,
  lightboxVisible,
  NO_DRAG,
  NO_TRANSFORM,
  pageAspect,
  shouldDismiss,
} from './lightboxGeometry';

const THUMBNAIL = { x: 20, y: 100, width: 80, height: 80, radius: 12 };
const REST = { x: 0, y: 250, width: 400, height: 300 };

const rounded = (value: object) =>
  Object.fromEntries(Object.entries(value).map(([key, number]) => [key, Math.round(number * 100) / 100 + 0]));

test('a picture rests as large as the window lets it', () => {
  expect(rounded(containFrame(0.75, 400, 800))).toEqual({ x: 0, y: 133.33, width: 400, height: 533.33 });
  expect(containFrame(0.25, 400, 800)).toEqual({ x: 100, y: 0, width: 200, height: 800 });
  for (const unknown of [0, -1, Number.NaN])
    expect(containFrame(unknown, 400, 800)).toEqual({ x: 0, y: 200, width: 400, height: 400 });
  expect(pageAspect(0, 0, { width: 300, height: 200 })).toBe(1.5);
  expect(pageAspect(undefined, 10, null)).toBe(0);
});

test('the flight begins on the thumbnail, cropped as it is, and ends at rest', () => {
  const start = heroTransforms(THUMBNAIL, REST, 0);
  expect(rounded(start)).toEqual({
    ...{ translateX: -140, translateY: -260, scaleX: 0.2, scaleY: 0.27 },
    ...{ borderRadius: 51.96, imageScaleX: 1.33, imageScaleY: 1 },
  });
  expect(rounded(heroTransforms(THUMBNAIL, REST, 1))).toEqual(NO_TRANSFORM);
  expect(heroTransforms({ ...THUMBNAIL, height: 0 }, REST, 0).scaleY).toBe(0.001);
  expect(coverTransform(THUMBNAIL, 40, 0)).toEqual({ translateX: 40, translateY: 140, scaleX: 2, scaleY: 1 });
});

test('a dragged picture shrinks under the finger, going down only', () => {
  expect(dragPose(0, 150, 40, -20, 600)).toEqual({ translateX: 5, translateY: 147.5, scale: 0.875, backdrop: 0.5 });
  expect(dragPose(0, 900, 0, 0, 600)).toMatchObject({ scale: 0.75, backdrop: 0 });
  expect(rounded(dragPose(0, -100, 40, -20, 600))).toEqual({ ...NO_DRAG, translateY: -50.38 });
  const pose = dragPose(0, 150, 40, -20, 600);
  expect(dragPoseAt(pose, 0.3, 0)).toBe(pose);
  expect(dragPoseAt(pose, 1.2, 1)).toEqual(pose);
  expect(dragPoseAt(pose, 0, 1)).toEqual(NO_DRAG);
});

test.each([
  [60, 250, true],
  [90, -100, false],
  [0, 801, true],
  [99, 0, false],
])('released %d points down at a speed of %d: %s', (dy, vy, isGone) => {
  expect(shouldDismiss(dy, vy, 600)).toBe(isGone);
});

test('only a throw toward the thumbnail speeds up the flight back', () => {
  expect(closeVelocity(THUMBNAIL, REST, 1, NO_DRAG, 0, -1000)).toBeCloseTo(-2.98, 2);
  expect(closeVelocity(THUMBNAIL, REST, 1, NO_DRAG, 0, 1000)).toBe(0);
  expect(closeVelocity(THUMBNAIL, REST, 0, NO_DRAG, 0, -1000)).toBe(0);
  expect(closeVelocity(null, REST, 1, NO_DRAG, 0, -1000)).toBe(0);
});

test('nothing shows before the opening, nor once the closing has ended', () => {
  expect(lightboxVisible(0, 0, 0, 1, 1)).toBe(false);
  expect(lightboxVisible(1, 0, 0, 0, 1)).toBe(true);
  expect(lightboxVisible(1, 1, 0, 0, 1)).toBe(false);
  expect(lightboxVisible(1, 1, 1, 1, 0)).toBe(false);
});
