import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parseUtcMillis, sanitizeListColor, seedFirstDueDate, toIsoUtc } from './values';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-12T07:30:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

const TEN = Date.UTC(2026, 2, 10, 10);

test.each([
  ['a zone', '2026-03-10T10:00:00.000Z', TEN],
  ['no zone, which means UTC', '2026-03-10T10:00:00', TEN],
  ["the service's space and no zone", '2026-03-10 10:00:00.000', TEN],
  ['an offset', '2026-03-10T12:00:00+02:00', TEN],
  ['an offset without a colon', '2026-03-10T12:00:00+0200', TEN],
  ['milliseconds', TEN, TEN],
  ['empty text', '', Number.NaN],
  ['words with a number, which some engines take for a date', 'hello 5', Number.NaN],
])('a time with %s', (_, value, expected) => {
  expect(parseUtcMillis(value)).toBe(expected);
});

test('timestamp text comes out in one form, and unreadable values as they were', () => {
  expect(toIsoUtc('2026-03-10 10:00:00')).toBe('2026-03-10T10:00:00.000Z');
  expect(toIsoUtc(0)).toBeNull();
  expect(toIsoUtc('soon')).toBe('soon');
  expect(toIsoUtc(9e15)).toBe(9e15);
});

test.each([
  ['OKLCH(67%  0.22 25)', '#FF484A'],
  ['oklch( 67% 0.22 25 )', '#7BA5FF'],
  [' #abc ', ' #abc '],
  [null, null],
])('the colour %j shows as %j', (value, expected) => {
  expect(sanitizeListColor(value)).toBe(expected);
});

test.each([
  { task: 'planned for later', due: '2026-03-13', created: '2026-03-01T08:00:00Z', expected: '2026-03-13' },
  { task: 'due today', due: '2026-03-12', created: '2026-03-01T08:00:00Z', expected: '2026-03-01' },
  {
    task: 'put on a day before its creation',
    due: '2026-03-02',
    created: '2026-03-05T08:00:00Z',
    expected: '2026-03-02',
  },
  { task: 'of unknown age', due: '2026-03-02', created: null, expected: '2026-03-02' },
  { task: 'without a day', due: null, created: '2026-03-05T08:00:00Z', expected: '2026-03-05' },
])('the first due day of a task $task', ({ due, created, expected }) => {
  expect(seedFirstDueDate(due, created)).toBe(expected);
});
