import { expect, test } from 'vitest';
import {
  SHEET_RELEASE_DISMISS as DISMISS,
  SHEET_RELEASE_EXPAND as EXPAND,
  expandedRestFor,
  headingDown,
  SHEET_RELEASE_SEAT as SEAT,
  sheetDragOffset,
  sheetDragZone,
  sheetReleaseTarget,
  shouldDismiss,
  trailAnchor,
} from './sheetDragRules';

test('the sheet gives past its limits and stays within them otherwise', () => {
  const drag = { origin: 0, fromAbove: false, expand: 80, maxDown: 320 };
  expect(sheetDragOffset({ ...drag, travel: -100 })).toBeCloseTo(-85.37, 2);
  expect(sheetDragOffset({ ...drag, travel: 500 })).toBe(320);
  expect(sheetDragOffset({ ...drag, travel: 50, canDismiss: false })).toBeCloseTo(8.49, 2);
  expect(sheetDragOffset({ ...drag, travel: -100, fromAbove: true })).toBe(0);
});

test.each([
  [109, 0, 0],
  [110, 0, 1],
  [91, 1, 1],
  [90, 1, 0],
  [-69, 0, 0],
  [-70, 0, -1],
  [-51, -1, -1],
  [-50, -1, 0],
  [-75, 1, -1],
])('at %i from zone %i the zone is %i', (y, zone, next) => {
  expect(sheetDragZone(y, 120, 100, zone)).toBe(next);
});

test.each([
  { y: 100, velocityY: -299, target: DISMISS },
  { y: 100, velocityY: -300, target: SEAT },
  { y: -60, velocityY: 0, target: EXPAND },
  { y: -59, velocityY: 0, target: SEAT },
  { y: -10, velocityY: -800, target: EXPAND },
  { y: 0, velocityY: 900, target: SEAT },
  { y: 1, velocityY: 800, target: DISMISS },
  { y: -120, velocityY: 1000, target: SEAT },
  { y: 200, velocityY: 0, canDismiss: false, target: SEAT },
])('released at $y with $velocityY it goes to $target', ({ target, ...release }) => {
  expect(sheetReleaseTarget({ ...release, expand: 120, dismissDistance: 100 })).toBe(target);
});

test.each([
  [100, 0, true],
  [99, 0, false],
  [5, 800, true],
  [0, 800, false],
  [150, -300, false],
])('a keyboard pulled %i and let go at %i leaves: %s', (travel, velocity, leaves) => {
  expect(shouldDismiss(travel, 100, velocity, 0)).toBe(leaves);
});

test('only the last stretch of the finger decides whether it heads down', () => {
  let anchor: [number, number] = [0, 0];
  for (let x = 0; x <= 100; x += 5) anchor = trailAnchor(...anchor, x, 0);
  expect(headingDown(...anchor, 100, 8)).toBe(false);
  for (let y = 0; y <= 40; y += 5) anchor = trailAnchor(...anchor, 100, y);
  expect(headingDown(...anchor, 100, 40)).toBe(true);
});

test.each([
  { case: 'as many details as fit', baseOverflow: 20, rowCount: 6, maxLift: 150, expected: { rows: 3, lift: 127 } },
  { case: 'tiles that already show', baseOverflow: -30, rowCount: 0, maxLift: 150, expected: { rows: 0, lift: 64 } },
  { case: 'hardly any room', baseOverflow: 60, rowCount: 2, maxLift: 40, expected: { rows: 0, lift: 64 } },
])('the sheet rises for $case', ({ expected, ...content }) => {
  expect(expandedRestFor({ ...content, rowHeight: 30, chrome: 16.5 })).toEqual(expected);
});
