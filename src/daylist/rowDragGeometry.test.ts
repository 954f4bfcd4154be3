import { expect, test } from 'vitest';
import { autoScrollDuration, autoScrollIntent, autoScrollSetback, dropRange, liftedRowTop } from './rowDragGeometry';

const ROWS = {
  p: { k: 'task', p: 1 },
  o: { k: 'task' },
  c: { k: 'task', c: 1 },
  '-': { k: 'toggle' },
} as const;
const zoned = (rows: string) => [...rows].map((kind) => ROWS[kind as keyof typeof ROWS]);

test.each([
  ['an open row stays open', 'ppooo-ccc', 3, [2, 4]],
  ['a pinned row stays pinned', 'ppooo-ccc', 0, [0, 1]],
  ['a completed row stays below the toggle', 'ppooo-ccc', 7, [6, 8]],
  ['a completed row among open ones is passed', 'ooco', 3, [0, 3]],
  ['a completed row among open ones stays above the toggle', 'oco-cc', 1, [1, 1]],
])('%s', (_, rows, from, [first, last]) => {
  expect(dropRange(zoned(rows), from)).toEqual({ first, last });
});

const band = { scrollY: 200, viewport: 600, bottomInset: 0 };

test('a row lifted near the edge scrolls only when it is dragged further', () => {
  const setback = autoScrollSetback(270, 60, band);
  expect(setback).toEqual({ up: 30, down: 0 });
  expect(autoScrollIntent(270, 60, band, 1000, setback).dir).toBe(0);
  expect(autoScrollIntent(260, 60, band, 1000, setback).dir).toBe(-1);
  expect(autoScrollSetback(300, 60, band, setback)).toEqual({ up: 0, down: 0 });
});

test('the list scrolls deeper in the zone faster, and never past its ends', () => {
  expect(autoScrollIntent(230, 60, band, 1000)).toEqual({ dir: -1, depth: 0.7 });
  expect(autoScrollIntent(295, 60, band, 1000)).toEqual({ dir: 0, depth: 0 });
  expect(autoScrollIntent(790, 60, { ...band, scrollY: 1000 }, 1000).dir).toBe(-1);
  expect(autoScrollIntent(1590, 60, { ...band, scrollY: 1000 }, 1000).dir).toBe(0);
  expect(autoScrollDuration(1, 0.5, 200, 1000)).toBe(2400);
  expect(autoScrollDuration(1, 0, 200, 1000)).toBe(12000);
});

test('a lifted row stays between the chrome', () => {
  const row = { rowHeight: 60, bandTop: 64, viewport: 600, bottomInset: 100 };
  expect([0, 200, 590].map((top) => liftedRowTop({ ...row, top }))).toEqual([64, 200, 440]);
  expect(liftedRowTop({ ...row, viewport: 150, top: 90 })).toBe(64);
});
