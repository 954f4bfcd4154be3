import { expect, test } from 'vitest';
import { planReminderReconcile, REMINDER_CAP, type ReminderRow } from './reminderPlan';

const NOW = Date.parse('2026-03-05T10:00:00.000Z');
const inMinutes = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString();
const row = (id: string, minutes: number, more: Partial<ReminderRow> = {}): ReminderRow => ({
  id,
  text: id,
  time: inMinutes(minutes),
  ...more,
});
const alarm = (id: string, minutes: number, offsetSec = 0) => ({ id, time: inMinutes(minutes), offsetSec });
const plan = (inputs: Partial<Parameters<typeof planReminderReconcile>[0]>) => {
  const { schedule, cancel } = planReminderReconcile({ rows: [], pending: [], nowMs: NOW, ...inputs });
  return { schedule: schedule.map(({ id }) => id), cancel };
};

test('alarms follow their tasks', () => {
  const rows = [
    row('as set', 60),
    row('moved', 90),
    row('due now', 0),
    row('done', 60, { completed: 1 }),
    row('new', 30),
  ];
  const pending = ['as set', 'moved', 'due now', 'done', 'deleted'].map((id) => alarm(id, id === 'due now' ? 0 : 60));
  expect(plan({ rows, pending })).toEqual({ schedule: ['moved', 'new'], cancel: ['due now', 'done', 'deleted'] });
});

test('another advance notice sets all alarms anew, but none whose notice has passed', () => {
  const rows = [row('pending', 10), row('missing', 10), row('in time', 30)];
  expect(plan({ rows, pending: [alarm('pending', 10)], offsetSec: 900 })).toEqual({
    schedule: ['pending', 'in time'],
    cancel: [],
  });
  expect(plan({ rows, pending: [alarm('pending', 10, 900)], offsetSec: 900 }).schedule).toEqual(['in time']);
});

test('in the lists of others only what is assigned to the user rings', () => {
  const rows = [
    row('theirs', 10, { ownerId: 'o' }),
    row('mine', 20, { ownerId: 'o', assigneeUserIds: '["me"]' }),
    row('own', 30),
  ];
  expect(plan({ rows, myUserId: 'ME' }).schedule).toEqual(['mine', 'own']);
  expect(plan({ rows }).schedule).toEqual(['own']);
});

test('the row being edited is left alone, and counts', () => {
  const rows = [row('a', 1), row('edited', 2), row('b', 3)];
  const pending = [alarm('edited', 50, 300)];
  expect(plan({ rows, pending, editingId: 'edited', cap: 2 })).toEqual({ schedule: ['a'], cancel: [] });
  expect(plan({ rows, editingId: 'edited' }).schedule).toEqual(['a', 'b']);
});

test('the earliest take the room there is, and nothing valid is cancelled for them', () => {
  const rows = Array.from({ length: 70 }, (_, index) => row(`t${index}`, 100 - index));
  const scheduled = plan({ rows }).schedule;
  expect(scheduled).toHaveLength(REMINDER_CAP);
  expect([scheduled[0], scheduled.at(-1)]).toEqual(['t69', 't10']);
  const pending = rows.slice(0, 65).map(({ id, time }) => ({ id, time, offsetSec: 0 }));
  expect(plan({ rows, pending })).toEqual({ schedule: [], cancel: [] });
});
