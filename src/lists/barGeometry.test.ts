import { expect, test } from 'vitest';
import { pillScrollTarget } from './barScroll';
import { boxesInRow } from './barValues';
import { overduePillsBeyond } from './EdgeOverdueBadge';
import { edgeNewPipTarget } from './pillMarks';

const order = ['10', 'a', 'b', 'c', 'd', 'e'];
const layouts = boxesInRow(order, { 10: 92, a: 92, b: 92, c: 92, d: 92, e: 92 });
const view = { offset: 0, width: 300, contentWidth: 616 };

test.each([
  { what: 'a pill in view', index: 1, offset: 0, target: null },
  { what: 'a pill beyond the right end, after a part of the one before', index: 3, offset: 0, target: 252 },
  { what: 'a pill beyond the left end', index: 1, offset: 250, target: 52 },
  { what: 'the last pill, at the end of the bar', index: 5, offset: 0, target: 316 },
  { what: 'the first pill', index: 0, offset: 100, target: 0 },
])('scrolling to $what', ({ index, offset, target }) => {
  expect(pillScrollTarget(order, layouts, index, { ...view, offset })).toBe(target);
});

test('an overdue pill whose badge is cut off counts beyond the end, the nearest first', () => {
  const beyond = { order, layouts, counts: { a: 1, c: 2, e: 3 }, viewWidth: 300 };
  // c spans 304 to 396: its badge is out of view although the pill is not wholly so.
  expect(overduePillsBeyond('right', { ...beyond, offset: 20 })).toEqual(['c', 'e']);
  expect(overduePillsBeyond('left', { ...beyond, offset: 420 })).toEqual(['c', 'a']);
  expect(overduePillsBeyond('right', { ...beyond, offset: 0, viewWidth: 0 })).toEqual([]);
});

test('a pip points to the nearest marked pill beyond its end', () => {
  const inks = { a: '#111111', b: '#222222', e: '#333333', unmeasured: '#444444' };
  const all = [...order, 'unmeasured'];
  const target = (side: 'left' | 'right', offset: number, width = 300) =>
    edgeNewPipTarget(side, layouts, all, inks, offset, width, 8);

  expect([target('left', 0), target('right', 0)]).toEqual([null, 'e']);
  expect(target('left', 300)).toBe('b');
  // The dot of b stands at 218.44; with less than 5 points left of it in view the pip takes over.
  expect([target('left', 213), target('left', 214)]).toEqual(['a', 'b']);
  expect(target('right', 0, 0)).toBeNull();
});
