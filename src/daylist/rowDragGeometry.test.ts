import { expect, test } from 'vitest';
import {
  autoScrollDuration,
  autoScrollIntent,
  autoScrollSetback,
  dragTargetSlot,
  dropRange,
  liftedRowTop,
  visibleSlots,
} from './rowDragGeometry';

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

test.each([
  ['a pinned row', { anchor: 0, pinned: true }, [0, 1]],
  ['an open row', { anchor: 3 }, [2, 4]],
  ['a completed row', { anchor: 7 }, [5, 8]],
  ['an open row above the toggle', { anchor: 2, fixedSlot: 4 }, [2, 3]],
  ['a completed row below the toggle', { anchor: 7, fixedSlot: 5 }, [6, 8]],
  ['the only pinned row', { anchor: 0, pinned: true, pinnedCount: 0 }, [0, 0]],
])('%s stays in its zone', (_, row, ends) => {
  const zones = { rowHeight: 60, pinned: false, pinnedCount: 2, incompleteCount: 5, itemCount: 9, ...row };
  expect([-500, 5000].map((visualY) => dragTargetSlot({ ...zones, visualY }))).toEqual(ends);
});

test('half a row further aims at the next slot', () => {
  const zones = { rowHeight: 60, anchor: 0, pinned: false, pinnedCount: 0, incompleteCount: 5, itemCount: 5 };
  expect([29, 30].map((visualY) => dragTargetSlot({ ...zones, visualY }))).toEqual([0, 1]);
});

test('the slots on screen', () => {
  expect(visibleSlots(0, 60, 64, 600)).toEqual({ first: 0, last: 9 });
  expect(visibleSlots(264, 60, 64, 600)).toEqual({ first: 2, last: 14 });
});
