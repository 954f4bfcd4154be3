import { expect, test } from 'vitest';
import type { Task } from '../db/records';
import { dayClose, daysToClose, mergeFeedEntry } from './dayJournal';
import type { FeedEntry } from './records';

const DAY = '2026-12-20';
const task = (fields: Partial<Task>) => fields as Task;
const at = (day: string) => `${day}T10:00:00Z`;
/** A task of `DAY` that has been carried over to a later day. */
const moved = (fields: Partial<Task> = {}) => task({ firstDueDate: DAY, createdDate: at(DAY), ...fields });

test.each([
  { what: 'done and open ones of the day', tasks: { [DAY]: [task({ completed: true }), task({})] }, close: [1, 1] },
  { what: 'one that was moved on since', tasks: { '2026-12-23': [moved()] }, close: [0, 1] },
  {
    what: 'one that was done later',
    tasks: { '2026-12-22': [moved({ completed: true, completedDate: at('2026-12-22') })] },
    close: [0, 1],
  },
  { what: 'one done on the day itself', tasks: { '2026-12-22': [moved({ completed: true, completedDate: at(DAY) })] } },
  { what: 'one done who knows when', tasks: { '2026-12-22': [moved({ completed: true })] } },
  { what: 'one that was made later', tasks: { '2026-12-22': [moved({ createdDate: at('2026-12-21') })] } },
  { what: 'one planned for later', tasks: { '2026-12-22': [moved({ firstDueDate: '2026-12-22' })] } },
  { what: 'deleted ones and days before', tasks: { [DAY]: [task({ deletedAt: 'x' })], '2026-12-19': [task({})] } },
])('a day that ends with $what', ({ tasks, close }) => {
  expect(dayClose(DAY, tasks as unknown as Record<string, Task[]>)).toEqual(
    close ? { done: close[0], carriedOn: close[1] } : null,
  );
});

test.each([
  { closed: null, days: ['2026-12-22'] },
  { closed: 'yesterday', days: ['2026-12-22'] },
  { closed: '2026-12-22', days: [] },
  { closed: '2027-01-05', days: [] },
  { closed: '2026-12-20', days: ['2026-12-21', '2026-12-22'] },
  { closed: '2026-11-01', days: [16, 17, 18, 19, 20, 21, 22].map((day) => `2026-12-${day}`) },
])('closed through $closed, $days.length days are left', ({ closed, days }) => {
  expect(daysToClose(closed, '2026-12-23')).toEqual(days);
});

const entry = (title: string, data: Record<string, unknown>, type = 'day_summary'): FeedEntry => ({
  type,
  dedupeKey: 'key',
  title,
  body: title,
  data: { date: DAY, ...data },
});
test.each([
  {
    what: 'a close joins an opening',
    stored: entry('Hello', { open: 1 }),
    incoming: entry('', { close: 2 }),
    expected: entry('Hello', { open: 1, close: 2 }),
  },
  {
    what: 'an opening brings the words',
    stored: entry('', { close: 2 }),
    incoming: entry('Hello', { open: 1 }),
    expected: entry('Hello', { open: 1, close: 2 }),
  },
  {
    what: 'the first opening stays',
    stored: entry('Hello', { open: 1 }),
    incoming: entry('Again', { open: 5 }),
    expected: entry('Hello', { open: 1 }),
  },
  {
    what: 'a reminder rings once',
    stored: entry('Call', {}, 'reminder_rang'),
    incoming: entry('Call Ona', {}, 'reminder_rang'),
    expected: entry('Call', {}, 'reminder_rang'),
  },
])('$what', ({ stored, incoming, expected }) => {
  // Compared as JSON text with its order of keys, by which the outbox tells whether an entry has changed.
  expect(JSON.stringify(mergeFeedEntry(stored, incoming))).toBe(JSON.stringify(expected));
});
