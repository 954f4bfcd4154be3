import { expect, test } from 'vitest';
import {
  parseWatch,
  type ReminderWatchEntry,
  rangSince,
  reminderRangEntry,
  unwatchOne,
  watchAfter,
  watchEntry,
  watchOne,
} from './reminderWatchList';

const at = (time: string) => `2026-03-05T${time.length === 5 ? `${time}:00` : time}.000Z`;
const NOW = Date.parse(at('10:00:30'));
const entry = (id: string, time: string, rings = time): ReminderWatchEntry => ({
  id,
  time: at(time),
  at: at(rings),
  text: id,
});

test.each([
  ['rings ahead of its time', '11:00:20', 900, at('10:45')],
  ['whose advance notice has passed rings at its time', '10:10:20', 900, at('10:10')],
  ['that is due in this very minute is not watched', '10:00:50', 0, undefined],
  ['that is due in the next one is', '10:01:10', 0, at('10:01')],
])('a reminder %s', (_, time, offsetSec, expected) => {
  expect(watchEntry({ id: 't', text: 'T', time: at(time), offsetSec, nowMs: NOW })?.at).toBe(expected);
});

test('a new time takes the place of the one ahead, not of one that may have rung', () => {
  const watch = [entry('a', '10:00'), entry('a', '12:00'), entry('b', '12:00')];
  expect(unwatchOne(watch, 'a', NOW)).toEqual([watch[0], watch[2]]);
  expect(watchOne(watch, 'a', entry('a', '13:00'), NOW)).toEqual([watch[0], watch[2], entry('a', '13:00')]);
});

test('of a stored list the readable part counts', () => {
  const good = entry('a', '12:00');
  const damaged = [null, 7, { ...good, id: '' }, { ...good, time: '2026-03-05 12:00' }, { ...good, at: 'soon' }];
  expect(parseWatch(JSON.stringify([...damaged, { ...good, text: 5 }]))).toEqual([{ ...good, text: '' }]);
  for (const text of [null, '{', '{}', 'null']) expect(parseWatch(text)).toEqual([]);
});

test('what has passed and is no longer pending has rung, the oldest first and each once', () => {
  const watch = [
    entry('late', '09:50'),
    entry('early', '09:40'),
    entry('early', '09:40', '09:35'),
    entry('moved', '09:00'),
    entry('still pending', '09:00'),
    entry('unreadable', '09:00'),
    entry('ahead', '10:01'),
  ];
  const pending = [
    { id: 'moved', time: at('12:00') },
    { id: 'still pending', time: '2026-03-05 09:00:00' },
    { id: 'unreadable', time: '?' },
  ];
  expect(rangSince(watch, pending, NOW).map(({ id, at: rang }) => `${id} ${rang.slice(11, 16)}`)).toEqual([
    'moved 09:00',
    'early 09:35',
    'late 09:50',
  ]);
});

test('the entry for the feed is cut to what the service takes, and names only tasks that it can know', () => {
  const id = '4dd1a6f2-0d2e-4b58-9a52-0c1d6f0f3a11';
  const rang = { ...entry(id, '09:00'), text: 'x'.repeat(600) };
  expect(JSON.stringify(reminderRangEntry(rang))).toBe(
    JSON.stringify({
      type: 'reminder_rang',
      dedupeKey: `reminder:${id}:${at('09:00')}`,
      title: 'x'.repeat(300),
      body: '',
      data: { taskId: id, time: at('09:00'), at: at('09:00'), text: 'x'.repeat(500) },
    }),
  );
  expect(reminderRangEntry(entry('draft', '09:00'))).toBeNull();
});

test('after a reconcile the list holds what the device still has and what was set', () => {
  const pending = ['kept', 'found', 'unknown', 'cancelled', 'moved'].map((id) => ({
    id,
    time: at('12:00'),
    offsetSec: 600,
  }));
  const rows = ['kept', 'found', 'moved'].map((id) => ({ id, text: `${id} now`, time: at('13:00') }));
  const watch = [entry('kept', '12:00', '11:30'), entry('kept', '12:00', '11:45'), entry('gone', '12:00')];
  const changes = { watch, schedule: [rows[2]], cancel: ['cancelled'], offsetSec: 0, nowMs: NOW };
  expect(watchAfter(pending, rows, changes)).toEqual([
    entry('kept', '12:00', '11:45'),
    { ...entry('found', '12:00', '11:50'), text: 'found now' },
    { ...entry('moved', '13:00'), text: 'moved now' },
  ]);
});
