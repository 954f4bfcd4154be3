import { expect, test } from 'vitest';
import { isCheckboxHit } from './rowHitTest';
import {
  autoScrollSpeed,
  badgeInkShare,
  flashDurationMs,
  flashStrength,
  foldHoldMs,
  handleLeft,
  titleLeft,
} from './rowMetrics';

test.each([
  [3, { 0: 0, 150: 0.5, 300: 1, 450: 0.6, 600: 0.2, 900: 1, 1500: 1, 1750: 0.5, 2000: 0 }],
  [1, { 0: 0, 100: 0.875, 300: 1, 700: 0.5, 1000: 0 }],
])('a flash of %i pulses', (pulses, samples) => {
  for (const [t, strength] of Object.entries(samples)) expect(flashStrength(Number(t), pulses)).toBeCloseTo(strength);
  expect(flashDurationMs(pulses)).toBe(pulses > 1 ? 2000 : 1000);
});

test('timings and speeds in closed form', () => {
  expect(foldHoldMs()).toBe(484);
  expect(autoScrollSpeed(0, 900)).toBe(60);
  expect(autoScrollSpeed(1, 0)).toBe(0);
  expect([titleLeft(), handleLeft(400), handleLeft(400, true)]).toEqual([61, 347, 348]);
  expect([0.5, 0.8, 1].map((p) => badgeInkShare(p, false, 20))).toEqual([0, expect.closeTo(0.45), 1]);
});

test.each([
  [12, 8, true],
  [11.9, 8, false],
  [56, 52, true],
  [56, 52.1, false],
])('a touch at %f, %f hits the checkbox: %s', (x, y, expected) => {
  expect(isCheckboxHit(x, y, 60, 26)).toBe(expected);
});
