import { expect, test } from 'vitest';
import { activityAlpha, activityColumns, cellSide } from './activityGrid';
import { formatDayLabel, formatMonthYear } from './userStats';

test('a week is a column from Sunday on', () => {
  const days = ['2026-12-16', '2026-12-17', '2026-12-18', '2026-12-19', '2026-12-20'].map((date) => ({
    date,
    count: 1,
  }));
  const columns = activityColumns(days).map((week) => week.map((day) => day?.date.slice(-2) ?? null));
  expect(columns).toEqual([[null, null, null, '16', '17', '18', '19'], ['20']]);
  expect(activityColumns([])).toEqual([]);
  expect([cellSide(390), cellSide(180)]).toEqual([22, 8]);
});

test('a day is as strong as its part of the busiest one', () => {
  expect([0, 1, 3, 5, 10].map((count) => activityAlpha(count, 10))).toEqual([0, 0.28, 0.5, 0.5, 1]);
  expect(activityAlpha(1, 1)).toBe(1);
});

test('dates are written out, and what is none stands for itself', () => {
  expect(formatDayLabel('2026-03-05')).toBe('Mar 5');
  expect(formatDayLabel('someday')).toBe('someday');
  expect(formatMonthYear('2024-03-31 23:30:00', 'en')).toMatch(/^(March|April) 2024$/);
  expect(formatMonthYear('long ago', 'en')).toBe('long ago');
});
