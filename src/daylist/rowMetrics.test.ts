import { expect, test } from 'vitest';
import { isCheckboxHit, resolveRowTouch, rowSlotAt, rowsInSlotOrder } from './rowHitTest';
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

const rows = [
  { id: 't', _kind: 'task' },
  { id: 'b', _kind: 'bookmark' },
  { id: 'n', _kind: 'note' },
];
const page = { rows, rowHeight: 60, checkboxSize: 26, labelSizeOf: () => ({ width: 100, height: 16 }) };

test.each([
  ['the checkbox edge', 12, 8, 't', 'checkbox'],
  ['beside the checkbox', 11.9, 8, 't', 'surface'],
  ['the row boundary', 128, 60 + 10, 'b', 'label'],
  ['beside the label', 129, 60 + 10, 'b', 'surface'],
  ["a note's dot", 30, 150, 'n', 'surface'],
])('a touch on %s', (_, x, y, id, region) => {
  expect(resolveRowTouch({ ...page, x, y })).toMatchObject({ row: { id }, region });
});

test('a touch goes through a folding row to the one that moves up', () => {
  const moving = { folding: new Set(['t']), offsets: new Map([['b', -30]]) };
  expect(resolveRowTouch({ ...page, ...moving, x: 200, y: 20 })).toBeNull();
  expect(resolveRowTouch({ ...page, ...moving, x: 200, y: 40 })?.row.id).toBe('b');
  expect([rowSlotAt(180, 60, 3), rowSlotAt(Number.NaN, 60, 3), rowSlotAt(59.9, 60, 3)]).toEqual([-1, -1, 0]);
});

test('a broken position map changes nothing', () => {
  expect(rowsInSlotOrder(rows, { t: 2, b: 0, n: 1 }).map(({ id }) => id)).toEqual(['b', 'n', 't']);
  for (const positions of [
    { t: 0, b: 0, n: 1 },
    { t: 0, b: 1, n: 3 },
    { t: 0, b: 1 },
  ])
    expect(rowsInSlotOrder(rows, positions as Record<string, number>)).toBe(rows);
});
