import { beforeEach, expect, test } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import i18n, { initI18n } from '../i18n/i18n';
import { provideDevice } from '../platform/device';
import type { FeedEntry, NotificationItem, PendingFeedEntry } from './records';
import {
  burstHeight,
  keepUnchanged,
  openTarget,
  type TimelineItem,
  taskDayLabel,
  timelineItems,
  visitCardIds,
  visitNewIds,
} from './timeline';

const TODAY = '2026-12-23';
const t = i18n.t;

beforeEach(() => {
  const phone = nodeDevice();
  phone.act.setLocale({ languageTags: ['en-US'] });
  provideDevice(phone);
  initI18n('en');
});

/** A notification created at the given hour of today, or of `day`. */
const row = (id: string, hour: number, fields: Partial<NotificationItem> & { day?: string } = {}): NotificationItem => {
  const { day = TODAY, ...rest } = fields;
  const createdAt = new Date(`${day}T${String(hour).padStart(2, '0')}:00:00`).toISOString();
  return { id, type: 'tip', title: id, body: '', createdAt, readAt: createdAt, ...rest };
};
const summary = (day: string, data: Record<string, unknown>) =>
  row(`sum ${day}`, 9, { type: 'day_summary', dedupeKey: `day:${day}`, data: { date: day, ...data } });
const invite = (id: string, hour: number, fields = {}) =>
  row(id, hour, { type: 'share_invite', data: { shareId: `share ${id}` }, ...fields });

type Inputs = Partial<Parameters<typeof timelineItems>[0]>;
const items = (inputs: Inputs) => timelineItems({ rows: [], pending: {}, todayDate: TODAY, t, ...inputs });

/** The timeline as text, one line for each item. The first and last event of a section have "(" and ")". */
const told = (inputs: Inputs) =>
  items(inputs).map((item: TimelineItem) => {
    if (item.kind === 'status') return 'Nothing new';
    if (item.kind === 'label') return `${item.label} ${item.count}`;
    if (item.kind === 'day') return `${item.label}: ${item.numbers}${item.allDone ? ' ✓' : ''}`;
    return `${item.first ? '(' : ' '}${item.row.id}${item.last ? ')' : ''}`;
  });

test('a week is told newest first, each day with its numbers', () => {
  const rows = [
    row('b', 11),
    row('a', 8),
    summary(TODAY, { open: { carried: 1, fresh: 2 }, close: { done: 1, carriedOn: 1 } }),
    row('late', 23, { day: '2026-12-22' }),
    summary('2026-12-22', { open: { carried: 0, fresh: 3 }, close: { done: 3, carriedOn: 0 } }),
    summary('2026-12-21', { close: { done: 2, carriedOn: 1 } }),
    summary('2026-12-20', { close: { done: 0, carriedOn: 0 }, open: { carried: 0, fresh: 4 } }),
    summary('2026-12-19', { open: { carried: 0, fresh: 0 } }),
    row('old', 10, { day: '2026-12-18' }),
    row('none', 10, { createdAt: 'no date' }),
  ];
  expect(told({ rows })).toEqual([
    'Nothing new',
    'Today: 3 tasks · 1 carried over',
    '(b',
    ' a)',
    'Yesterday: All done · 3 tasks ✓',
    '(late)',
    'Mon, Dec 21: 2 done · 1 carried on',
    'Sun, Dec 20: 4 tasks',
    'Fri, Dec 18: ',
    '(old)',
  ]);
});

test('what was unread stands first for the whole visit, an invitation only as its card', () => {
  const rows = [invite('asked', 12, { readAt: null }), row('c', 11, { readAt: null }), row('b', 10), row('a', 9)];
  const waiting = new Set(['share asked']);
  const newIds = visitNewIds(new Set(['b']), rows);
  const cardIds = visitCardIds(new Set(), rows, waiting);
  expect(told({ rows, newIds, cardIds, waiting })).toEqual(['New 2', '(c', ' b)', 'Earlier 0', 'Today: ', '(a)']);

  const answered = rows.map((one) => ({ ...one, readAt: 'now' }));
  expect(visitNewIds(newIds, answered)).toBe(newIds);
  expect(visitCardIds(cardIds, answered, new Set())).toBe(cardIds);
  expect(told({ rows: answered, newIds, cardIds })).toEqual([
    'New 2',
    '(c',
    ' b)',
    'Earlier 0',
    'Today: ',
    '(asked',
    ' a)',
  ]);
});

test.each([
  { waits: true, rows: [row('a', 9)], expected: ['Earlier 0', 'Today: ', '(a)'] },
  { waits: false, rows: [], expected: [] },
  { waits: true, rows: [], expected: [] },
])('with an invitation waiting: $waits, and $rows.length rows', ({ waits, rows, expected }) => {
  expect(told({ rows, waiting: new Set(waits ? ['s'] : []) })).toEqual(expected);
});

test('a reminder stands where it rang, and keeps its place in the list once the service has it', () => {
  const rang = new Date('2026-12-22T21:00:00').toISOString();
  const entry: FeedEntry = {
    type: 'reminder_rang',
    dedupeKey: 'reminder:t',
    title: 'Call',
    body: '',
    data: { at: rang },
  };
  const pending = { 'reminder:t': { ...entry, createdAt: new Date().toISOString() } as PendingFeedEntry };
  const waiting = items({ pending });
  expect(told({ pending })).toEqual(['Nothing new', 'Yesterday: ', '(pending:reminder:t)']);
  const rows = [row('posted', 8, { ...entry, quiet: true })];
  expect(told({ pending, rows })).toEqual(['Nothing new', 'Yesterday: ', '(posted)']);
  expect(items({ pending, rows }).map(({ key }) => key)).toEqual(waiting.map(({ key }) => key));
});

test('only what changed is a new item', () => {
  const rows = [row('b', 11), row('a', 9)];
  const before = items({ rows });
  const after = keepUnchanged(before, items({ rows: [{ ...rows[0], title: 'B' }, rows[1]] }));
  expect(after.map((item, index) => item === before[index])).toEqual([true, true, false, true]);
});

const burst = { count: 3, tasks: [{ id: 'x', text: 'X' }] };
test.each([
  { what: 'an assignment', row: { type: 'task_assigned', entityId: 'task' }, target: 'task task' },
  { what: 'a burst', row: { type: 'task_assigned', entityId: 'task', data: burst }, target: 'burst' },
  {
    what: 'a completion',
    row: { type: 'assigned_task_completed', entityId: 'task', data: burst },
    target: 'task task',
  },
  { what: 'an assignment of nothing', row: { type: 'task_assigned' }, target: null },
  { what: 'a reminder', row: { type: 'reminder_rang', data: { taskId: 'r' }, entityId: 'task' }, target: 'task r' },
  { what: 'a reminder of an odd task', row: { type: 'reminder_rang', data: { taskId: 7 } }, target: null },
  { what: 'an unread invitation', row: { type: 'share_invite', readAt: null }, target: 'invites' },
  {
    what: 'one that was accepted',
    row: { type: 'share_invite', data: { shareId: 'mine' } },
    target: 'share list home',
  },
  { what: 'one of a share since left', row: { type: 'share_invite', data: { shareId: 'gone' } }, target: null },
  {
    what: 'somebody who joined',
    row: { type: 'share_accepted', entityType: 'list', entityId: 'home', data: { resourceType: 'note' } },
    target: 'share note home',
  },
  {
    what: 'somebody who left',
    row: { type: 'share_left', entityType: 'list', entityId: 'home' },
    target: 'share list home',
  },
  { what: 'a share of something else', row: { type: 'share_left', entityType: 'day', entityId: 'home' }, target: null },
  { what: 'a removal', row: { type: 'share_removed', entityType: 'list', entityId: 'home' }, target: null },
])('a tap on $what leads to $target', ({ row: fields, target }) => {
  const shareOf = (id: string) => (id === 'mine' ? { resourceType: 'list' as const, resourceId: 'home' } : null);
  const found = openTarget(row('n', 9, fields), TODAY, shareOf);
  expect(found && Object.values(found).join(' ')).toBe(target);
});

test.each([
  ['2026-12-23', 'Today'],
  ['2026-12-24', 'Tomorrow'],
  ['2026-12-22', 'Yesterday'],
  ['2026-12-31', 'Dec 31'],
  ['2026-13-45', ''],
  ['<b>', ''],
  [undefined, ''],
])('the day %s of a task is named "%s"', (day, label) => {
  expect(taskDayLabel(day, TODAY, t)).toBe(label);
});

test('an opened burst has room for its texts', () => {
  const tasks = ['a', 'b', 'c'].map((id) => ({ id, text: id }));
  expect(burstHeight({ count: 5, tasks, more: 2 })).toBe(172);
  expect(burstHeight({ count: 5, tasks, more: 2 }, 2)).toBe(3 * 56 + 48 + 8);
  expect(burstHeight({ count: 3, tasks, more: 0 })).toBe(140);
});
