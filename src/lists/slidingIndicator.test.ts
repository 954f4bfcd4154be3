import { expect, test } from 'vitest';
import {
  activeFilterIndexOf,
  closePillGap,
  drawnPillLayouts,
  followActivePill,
  liquidSpan,
  maxScrollAfterExit,
  pillSpanAt,
} from './slidingIndicator';

const order = ['10', 'a', 'b'];
const boxes = { 10: { x: 4, width: 60 }, a: { x: 72, width: 60 }, b: { x: 140, width: 100 } };

test('a pill that has left was already drawn gone, so that nothing jumps', () => {
  const { a: _, ...drawn } = drawnPillLayouts(boxes, 'a', 1);
  expect(closePillGap(boxes, 'a')).toEqual(drawn);
  expect(drawn.b.x).toBe(72);
  expect(drawnPillLayouts(boxes, 'a', 0)).toBe(boxes);
  expect(drawnPillLayouts(boxes, 'gone', 0.5)).toBe(boxes);
});

test.each([
  { p: 1.5, x: 106, w: 80 },
  { p: 2, x: 140, w: 100 },
  { p: -0.5, x: -26, w: 60 },
  { p: 2.5, x: 190, w: 100 },
])('the indicator at $p', ({ p, x, w }) => {
  expect(pillSpanAt(boxes, order, p, { x: 0, w: 0 })).toEqual({ x, w });
});

test('the indicator covers the way to its tail and flattens as it stretches', () => {
  expect(liquidSpan(boxes, order, 1, 1)).toEqual({ x: 72, w: 60, scaleY: 1 });
  expect(liquidSpan(boxes, order, 1, 0)).toEqual({ x: 4, w: 128, scaleY: 0.88 });
  expect(liquidSpan({}, order, 1, 0)).toBeNull();
});

test('the bar follows the active pill, but catches up only after a session', () => {
  expect(followActivePill(null, 3, false)).toEqual({ shown: 3, scroll: true });
  expect(followActivePill(3, 5, true)).toEqual({ shown: 3, scroll: false });
  expect(followActivePill(3, 5, false)).toEqual({ shown: 5, scroll: true });
});

test('an active filter that is not there means All', () => {
  const filters = [{ id: 10 }, { id: 'a' }];
  expect([null, 10, 'a', 'gone'].map((id) => activeFilterIndexOf(filters, id))).toEqual([0, 0, 1, 0]);
  expect(activeFilterIndexOf(undefined, 'a')).toBe(0);
});

test('the farthest scroll once a pill has gone', () => {
  expect(maxScrollAfterExit(600, 390, 100)).toBe(102);
  expect(maxScrollAfterExit(400, 390, 100)).toBe(0);
});
