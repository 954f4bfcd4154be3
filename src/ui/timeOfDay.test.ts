import { expect, test } from 'vitest';
import { formatTimeOfDay, getTimeParts, to24Hour } from './timeOfDay';

test.each([
  { time: '00:30', is24: '0:30', is12: '12:30am' },
  { time: '09:05', is24: '9:05', is12: '9:05am' },
  { time: '12:00', is24: '12:00', is12: '12:00pm' },
  { time: '21:30', is24: '21:30', is12: '9:30pm' },
])('$time on both clocks, and back', ({ time, is24, is12 }) => {
  const date = new Date(`2026-03-04T${time}:00`);
  expect(formatTimeOfDay(date, true)).toBe(is24);
  expect(formatTimeOfDay(date, false)).toBe(is12);

  const { hour, period } = getTimeParts(date, false);
  expect(to24Hour(hour, period)).toBe(date.getHours());
});
