import { expect, test } from 'vitest';
import {
  defaultReminderDate,
  elapsedAge,
  expiredReminderOnDay,
  isTaskOverdue,
  onTaskDay,
  pickedReminderDate,
  presetReminderDate,
} from './reminderDates';

const TODAY = '2026-03-05';
const at = (text: string) => new Date(`${text.replace(' ', 'T')}:00`);
const now = at('2026-03-05 10:00');
const local = (date: Date | null) =>
  date && `${date.toLocaleDateString('sv')} ${date.toLocaleTimeString('sv').slice(0, 5)}`;

test.each([
  ['2026-03-05 09:59', { unit: 'm', n: 1, changesAtMs: at('2026-03-05 10:01').getTime() }],
  ['2026-03-05 09:00', { unit: 'h', n: 1, changesAtMs: at('2026-03-05 11:00').getTime() }],
  ['2026-03-03 23:30', { unit: 'd', n: 2, changesAtMs: Infinity }],
  ['2026-03-05 10:01', null],
])('the age of %s', (start, expected) => {
  expect(elapsedAge(at(start).getTime(), now.getTime(), TODAY)).toEqual(expected);
});

test('a task is overdue from its very instant on, until it is done', () => {
  const task = { time: '2026-03-05 08:00:00', completed: false };
  expect(isTaskOverdue(task, now.getTime())).toBe(true);
  expect(isTaskOverdue(task, now.getTime() - 1)).toBe(false);
  expect(isTaskOverdue({ ...task, completed: true }, now.getTime())).toBe(false);
});

test.each([
  ['2026-03-05 09:00', null, '2026-03-06 09:00'],
  ['2026-03-05 11:00', TODAY, '2026-03-05 11:00'],
  ['2026-03-05 09:00', '2026-03-08', '2026-03-08 09:00'],
])('%s picked for a task on %s', (picked, day, expected) => {
  expect(local(pickedReminderDate(at(picked), day, now))).toBe(expected);
});

test('a preset keeps today although its time has passed, and follows a task to its day', () => {
  const preset = { type: 'atTime', time: '09:00' } as const;
  expect(local(presetReminderDate(preset, TODAY, now))).toBe('2026-03-05 09:00');
  expect(local(presetReminderDate(preset, '2026-03-08', now))).toBe('2026-03-08 09:00');
  expect(local(presetReminderDate({ type: 'offset', offset: 600 }, '2026-03-08', now))).toBe('2026-03-05 10:10');
});

test('a date that does not move is the very one that was given', () => {
  const date = at('2026-03-05 14:05');
  expect(onTaskDay(date, TODAY, now)).toBe(date);
  expect(local(onTaskDay(date, '2026-03-08', now))).toBe('2026-03-08 14:05');
  expect(local(defaultReminderDate(at('2026-03-05 23:40')))).toBe('2026-03-06 00:00');
});

test.each([
  ['2026-03-04 11:15', '2026-03-05 11:15'],
  ['2026-03-04 09:15', null],
  ['2026-03-05 11:15', null],
])('a reminder of %s comes back on today at %s', (time, expected) => {
  expect(local(expiredReminderOnDay(at(time).toISOString(), TODAY, now))).toBe(expected);
});
