import { expect, test } from 'vitest';
import { formatDateHeader } from './dateHeaders';
import { monthFadeFrom, monthShare } from './monthFade';
import { monthRowText } from './monthRowText';
import { weekdayLight } from './weekdayLight';

const TODAY = new Date(2026, 11, 20);

test.each([
  { format: 'monthDayCompact', en: '20 December', lt: '20 gruodis' },
  { format: 'weekdayShort', en: 'Sun, December 20', lt: 'gruodžio 20 d., sk' },
  { format: 'monthDayYear', en: 'December 20, 2026', lt: '2026 m. gruodžio 20 d.' },
  { format: 'no such format', en: 'Sunday, December 20', lt: 'gruodžio 20 d., sekmadienis' },
])('today as $format', ({ format, en, lt }) => {
  expect([formatDateHeader(TODAY, format, 'en'), formatDateHeader(TODAY, format, 'lt')]).toEqual([en, lt]);
});

test('a date keeps its name on a journey', () => {
  // A test cannot change its time zone: this is 1 December as a phone in Tokyo has it, while it is still November here.
  const date = new Date('2026-11-30T15:00:00Z');
  Object.assign(date, { getFullYear: () => 2026, getMonth: () => 11, getDate: () => 1 });
  expect(formatDateHeader(date, 'monthDay', 'en')).toBe('December 1');
});

test.each([
  { row: "today's month", month: [2026, 11], format: '', expected: { dayNumber: '20', rest: ' December' } },
  {
    row: 'a text that begins with the month',
    month: [2026, 11],
    format: 'monthDay',
    expected: { dayNumber: null, rest: 'December 20' },
  },
  { row: 'a month of this year', month: [2026, 2], format: '', expected: { dayNumber: null, rest: 'March' } },
  {
    row: 'the same month of another year',
    month: [2025, 11],
    format: '',
    expected: { dayNumber: null, rest: 'December 2025' },
  },
])('the month drum on $row', ({ month: [year, month], format, expected }) => {
  expect(monthRowText(year * 12 + month, '2026-12-20', { dateHeaderFormat: format, language: 'en' })).toEqual(expected);
});

test('the light on the weekdays goes around the week', () => {
  const lights = (translate: number) => [0, 1, 5, 6].map((column) => weekdayLight(translate, 6, column, 360));
  expect(lights(0)).toEqual([0, 0, 0, 1]);
  expect(lights(-360)).toEqual([1, 0, 0, 0]);
  expect(lights(-180)).toEqual([0.5, 0, 0, 0.5]);
  expect(lights(7 * 360 + 360)).toEqual([0, 0, 1, 0]);
  expect(weekdayLight(0, 6, 6, 0)).toBe(0);
});

test('a month fade turned back goes on from where it stands', () => {
  const [MAY, JUNE, JULY] = [4, 5, 6];
  expect(monthFadeFrom(MAY, JUNE, 0.25, MAY)).toEqual({ from: JUNE, to: MAY, progress: 0.75 });
  expect(monthFadeFrom(MAY, JUNE, 0.25, JULY)).toEqual({ from: JUNE, to: JULY, progress: 0 });
  expect(monthFadeFrom(MAY, JUNE, 0.25, JUNE)).toBeNull();
  expect([MAY, JUNE, JULY].map((month) => monthShare(month, MAY, JUNE, 0.25))).toEqual([0.75, 0.25, 0]);
});
