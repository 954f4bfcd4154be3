import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  addMonths,
  daysBetween,
  formatShortMonthDay,
  fromMarkingFormat,
  generateDay,
  getMonthName,
  getTodayString,
  getWeekDayAbbr,
  getWeekDayAbbrs,
  monthPageDays,
  setDateLocale,
  toMarkingFormat,
  weekRowInMonth,
  weeksBetween,
} from './dates';

const SUNDAY = 0;
const MONDAY = 1;
const day = fromMarkingFormat;

test('today is the local day, also while UTC has another', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-20T23:30:00Z') });
  expect(getTodayString()).toBe('2026-12-21');
  vi.useRealTimers();
});

test.each(['2026-02-30', '2026-13-01', '2026-1-1', '2026-01-01T00:00', ''])('"%s" names no day', (key) => {
  expect(day(key).getTime()).toBeNaN();
});

// The clocks change on 29 March and 25 October 2026.
test.each([
  ['2026-03-28', '2026-03-30', 2],
  ['2026-10-24', '2026-10-26', 2],
  ['2026-10-25', '2026-10-24', -1],
  ['2028-02-28', '2028-03-01', 2],
  ['2026-01-01', '2027-01-01', 365],
])('from %s to %s are %i days', (from, to, days) => {
  expect(daysBetween(day(from), day(to))).toBe(days);
  expect(generateDay(from, days)).toBe(to);
});

test('the time of day does not change the number of days', () => {
  expect(daysBetween(new Date(2026, 2, 28, 23, 59), new Date(2026, 2, 29, 0, 1))).toBe(1);
});

test.each([
  ['2026-01-31', 1, '2026-02-28'],
  ['2026-03-31', -1, '2026-02-28'],
  ['2028-01-30', 1, '2028-02-29'],
  ['2026-12-15', 1, '2027-01-15'],
  ['2026-01-15', -13, '2024-12-15'],
])('%s and %i months is %s', (from, months, expected) => {
  expect(toMarkingFormat(addMonths(day(from), months))).toBe(expected);
});

describe('calendar page', () => {
  test.each([
    { name: 'December from Monday', date: '2026-12-20', first: MONDAY, from: '2026-11-30', to: '2027-01-03', row: 2 },
    { name: 'December from Sunday', date: '2026-12-20', first: SUNDAY, from: '2026-11-29', to: '2027-01-02', row: 3 },
    { name: 'four whole weeks', date: '2027-02-28', first: MONDAY, from: '2027-02-01', to: '2027-02-28', row: 3 },
    { name: 'six weeks', date: '2026-08-31', first: MONDAY, from: '2026-07-27', to: '2026-09-06', row: 5 },
    {
      name: 'a week with a clock change',
      date: '2026-03-30',
      first: MONDAY,
      from: '2026-02-23',
      to: '2026-04-05',
      row: 5,
    },
  ])('$name', ({ date, first, from, to, row }) => {
    const days = monthPageDays(day(date), first).map(toMarkingFormat);
    expect([days[0], days.at(-1)]).toEqual([from, to]);
    expect(new Set(days).size).toBe(daysBetween(day(from), day(to)) + 1);
    expect(Math.floor(days.indexOf(date) / 7)).toBe(row);
    expect(weekRowInMonth(day(date), first)).toBe(row);
  });

  test('weeks are counted from their first day', () => {
    const sunday = day('2026-12-20');
    const monday = day('2026-12-21');
    expect(weeksBetween(sunday, monday, MONDAY)).toBe(1);
    expect(weeksBetween(sunday, monday, SUNDAY)).toBe(0);
    expect(weeksBetween(monday, day('2026-12-07'), MONDAY)).toBe(-2);
  });
});

describe('names', () => {
  beforeEach(() => setDateLocale('lt'));
  afterEach(() => setDateLocale('en'));

  test('follow the language', () => {
    const date = day('2026-12-20');
    expect(getMonthName(date)).toBe('gruodis');
    expect(formatShortMonthDay(date.getTime())).toBe('gruodžio 20 d.');

    setDateLocale('en');
    expect(getMonthName(date)).toBe('December');
    expect(formatShortMonthDay(date.getTime())).toBe('Dec 20');
    expect(getWeekDayAbbr(0)).toBe('Sun');
    expect(getWeekDayAbbrs(MONDAY)).toEqual(['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']);
  });
});
