import { expect, test } from 'vitest';
import {
  homePushBackScale,
  monthPick,
  tileLattice,
  yearBandReveal,
  yearCascadeBands,
  yearOverlayZoom,
  yearRangeFor,
  yearTileAt,
} from './yearGeometry';

const wide = { screenWidth: 400, screenHeight: 800, topInset: 0 };

test('the tiles of a window fill it and leave room below', () => {
  expect(tileLattice(wide)).toMatchObject({ left: 32, top: 90, height: 140, pitchY: 160 });
  expect(tileLattice({ screenWidth: 411, screenHeight: 891, topInset: 24 })).toMatchObject({ top: 161, width: 109 });
  expect(tileLattice({ screenWidth: 360, screenHeight: 640, topInset: 24 })).toMatchObject({ top: 114, height: 109 });
  expect(yearCascadeBands(wide).map(({ top, height }) => [top, height])).toEqual([
    [0, 85],
    [85, 155],
    [240, 160],
    [400, 160],
    [560, 240],
  ]);
});

test.each([
  { x: 300, y: 500, scrollY: 800, month: 8, yearIndex: 1 },
  { x: 300, y: 500, scrollY: 1200, month: 2, yearIndex: 2 },
  { x: 10, y: 10, scrollY: 0, month: 0, yearIndex: 0 },
  { x: 399, y: 799, scrollY: 0, month: 11, yearIndex: 0 },
])('a finger at $x, $y over scroll $scrollY is on month $month', ({ x, y, scrollY, month, yearIndex }) => {
  expect(yearTileAt({ x, y }, scrollY, wide)).toMatchObject({ month, yearIndex });
});

test('the home screen recedes only over the last stretch', () => {
  expect([0.6, 0.7, 0.8, 1, 1.05].map((p) => homePushBackScale(p, false))).toEqual([1, 0.99375, 0.98, 0.96, 0.96]);
  expect(homePushBackScale(1, true)).toBe(1);
  expect(yearBandReveal(0.55, 4, false)).toBe(0);
});

test('fully open, the zoomed overlay lies in its own place', () => {
  const tile = { x: 32, y: 90, width: 105, height: 140 };
  const geometry = { tile, calendarTop: 83, calendarHeight: 240, screenWidth: 400, screenHeight: 800 };
  const { scaleX, translateX, translateY } = yearOverlayZoom(1, { ...geometry, variant: 'zoom' }, false);
  expect(scaleX).toBeCloseTo(1 / 0.96);
  expect(translateX).toBeCloseTo(0);
  expect(translateY).toBeCloseTo(0);
});

test('a picked month selects its first day, and today in its own month', () => {
  const today = new Date(2026, 11, 22);
  expect(monthPick(11, 2026, today)).toMatchObject({ index: 0, selected: today });
  expect(monthPick(1, 2027, today)).toMatchObject({ index: 2, selected: new Date(2027, 1, 1) });
  expect(yearRangeFor(1002)).toEqual({ min: 1000, max: 1007 });
});
