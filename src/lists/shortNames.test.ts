import { expect, test } from 'vitest';
import {
  filterExpansion,
  firstGrapheme,
  listInitials,
  NO_TRAVEL,
  shortBarLayouts,
  travelArrived,
  travelFrom,
} from './shortNames';

test.each([
  ['Garden and house repairs', 'GAH'],
  ['  žalias   sodas ', 'ŽS'],
  ['a – b', 'AB'],
  ['(home) #work', 'HW'],
  ['one ... two', 'OT'],
  ['"', '…'],
  ['', '…'],
  [undefined, '…'],
  ['🇱🇹 trip', '🇱🇹T'],
])('the initials of %j are %j', (name, initials) => {
  expect(listInitials(name)).toBe(initials);
});

test.each([
  { what: 'a letter with an accent of its own', text: 'e\u0301cole', first: 'e\u0301' },
  { what: 'a skin tone', text: '👍🏽 ok', first: '👍🏽' },
  { what: 'a joined family', text: '👨‍👩‍👧x', first: '👨‍👩‍👧' },
  { what: 'a joiner at the end', text: '👨\u200d', first: '👨' },
  { what: 'half a flag', text: '🇱x', first: '🇱' },
])('the first character with $what', ({ text, first }) => {
  expect(firstGrapheme(text)).toBe(first);
});

const order = ['all', 'a', 'b', 'c', 'd', 'e'];

test('a swipe opens the two pills that it is between', () => {
  expect(filterExpansion(order, 2.25, NO_TRAVEL)).toEqual({ b: 0.75, c: 0.25 });
  expect(filterExpansion(order, 2, NO_TRAVEL)).toEqual({ b: 1 });
  expect(filterExpansion(order, 9, NO_TRAVEL)).toEqual({ e: 1 });
});

test('a travel keeps the pills on its way closed', () => {
  const travel = travelFrom(order, 1, 5, { a: 1 });
  expect(filterExpansion(order, 3, travel)).toEqual({ a: 0.5, e: 0.5 });
  expect(filterExpansion(order, 5.2, travel)).toEqual({ e: 1 });
  expect([0, 4.9, 5, 5.2].map((head) => travelArrived(head, travel))).toEqual([false, false, true, true]);
});

test('pills stand by their short geometry where it is complete, else by their measured width', () => {
  const measured = { all: { x: 4, width: 60 }, a: { x: 72, width: 100 }, b: { x: 180, width: 90 } };
  const geoms = { a: { lead: 30, short: 20, full: 60 }, b: { lead: 30, short: 20 } };
  const bar = (expand: Record<string, number>) => shortBarLayouts(['all', 'a', 'b'], measured, geoms, expand);

  expect(bar({})).toEqual({ all: measured.all, a: { x: 72, width: 65 }, b: { x: 145, width: 90 } });
  expect(bar({ a: 1.2 })?.b.x).toBe(185);
  expect(shortBarLayouts(['all', 'x'], measured, geoms, {})).toBeNull();
});
