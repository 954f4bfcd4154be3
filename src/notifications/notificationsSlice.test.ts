import { expect, test } from 'vitest';
import { burstOf } from './burst';
import reducer, {
  feedEntryReceived,
  feedOutboxSettled,
  notificationReceived,
  notificationsFirstPageLoaded,
  notificationsMarkedRead,
  notificationsPageAppended,
} from './notificationsSlice';
import type { NotificationItem, NotificationsPage, PendingFeedEntry } from './records';

/** "b3" is the notification "b" of minute 3. */
const item = (version: string, fields: Partial<NotificationItem> = {}): NotificationItem => ({
  id: version[0],
  type: 'tip',
  title: version,
  body: '',
  createdAt: `2026-12-23 10:0${version[1]}:00`,
  ...fields,
});
const page = (versions: string, fields: Partial<NotificationsPage> = {}): NotificationsPage => ({
  notifications: versions
    .split(' ')
    .filter(Boolean)
    .map((version) => item(version)),
  unreadCount: 9,
  nextCursor: 'older',
  ...fields,
});
type State = ReturnType<typeof reducer>;
const start = reducer(undefined, { type: 'start' });
const holding = (versions: string, fields: Partial<State> = {}): State => ({
  ...start,
  items: page(versions).notifications,
  nextCursor: 'held',
  ...fields,
});
const shown = ({ items }: State) => items.map(({ title }) => title).join(' ');

test.each([
  { what: 'an empty feed', held: '', loaded: 'a1 b2', expected: 'b2 a1', count: 9, cursor: 'older' },
  { what: 'live ones that are newer', held: 'd8 b2 a1', loaded: 'b2 a1', expected: 'd8 b2 a1', count: 10 },
  { what: 'older pages below', held: 'c3 b2 a1', loaded: 'd4 c3', expected: 'd4 c3 b2 a1', count: 9, cursor: 'held' },
  { what: 'a gap below', held: 'b2 a1', loaded: 'd8 c7', expected: 'd8 c7', count: 9 },
  { what: 'one that is gone at the service', held: 'd4 c3 b2', loaded: 'd4 b2', expected: 'd4 b2', count: 9 },
  { what: 'a later version held', held: 'b5 a1', loaded: 'c3 b2 a1', expected: 'b5 c3 a1', count: 9 },
  { what: 'nothing loaded', held: 'b2 a1', loaded: '', expected: 'b2 a1', count: 11 },
  { what: 'one instant', held: '', loaded: 'a1 c1 b1', expected: 'c1 b1 a1', count: 9 },
])('the first page over $what', ({ held, loaded, expected, count, cursor = 'older' }) => {
  const state = reducer(holding(held), notificationsFirstPageLoaded(page(loaded)));
  expect([shown(state), state.unreadCount, state.nextCursor]).toEqual([expected, count, cursor]);
  expect(state).toMatchObject({ nextCursorId: null, status: 'ready' });
});

test('an older page joins on below, and brings the newer version of what is held', () => {
  const state = reducer(
    holding('d4 c3'),
    notificationsPageAppended(page('c2 d5 b2 a1', { nextCursor: null, unreadCount: 1 })),
  );
  expect(shown(state)).toBe('d5 c3 b2 a1');
  expect(state).toMatchObject({ unreadCount: 1, nextCursor: null });
});

test('a live notification counts once, and stays read in its later versions', () => {
  let state = reducer(holding('a1'), notificationReceived(item('b2')));
  expect([shown(state), state.unreadCount]).toEqual(['b2 a1', 1]);
  const before = state;
  state = reducer(state, notificationReceived(item('b2', { title: 'the same again' })));
  expect(state).toBe(before);
  state = reducer(state, notificationsMarkedRead({ ids: ['b'], unreadCount: 0, readAt: 'now' }));
  state = reducer(state, notificationReceived(item('b4')));
  expect([shown(state), state.unreadCount, state.items[0].readAt]).toEqual(['b4 a1', 0, 'now']);
  state = reducer(state, notificationReceived(item('c5', { quiet: true })));
  expect(state.unreadCount).toBe(0);
});

test('reading all leaves earlier marks alone, and touches no record beside', () => {
  const held = holding('c3 b2 a1');
  held.items[1].readAt = 'earlier';
  const state = reducer(held, notificationsMarkedRead({ ids: 'all', unreadCount: 0, readAt: 'now' }));
  expect(state.items.map(({ readAt }) => readAt)).toEqual(['now', 'earlier', 'now']);
  expect(state.items[1]).toBe(held.items[1]);
});

test('what the phones post is placed without counting, and what still waits replaces what waited', () => {
  let state = reducer(holding('b4 a1', { unreadCount: 2 }), feedEntryReceived(item('b2')));
  const waiting = (title: string) => ({ dedupeKey: 'constructor', title }) as PendingFeedEntry;
  state = reducer(
    state,
    feedOutboxSettled({ rows: [item('c3'), item('a5')], pending: [waiting('one'), waiting('two')] }),
  );
  expect([shown(state), state.unreadCount]).toEqual(['a5 c3 b2', 2]);
  expect(Object.values(state.pending).map(({ title }) => title)).toEqual(['two']);
  state = reducer(state, feedOutboxSettled({ rows: [], pending: [] }));
  expect(Object.keys(state.pending)).toEqual([]);
});

const task = (id: string) => ({ id, text: `Task ${id}` });
test.each([
  { data: { count: 5, tasks: [task('a'), task('b'), { id: 'c' }, null, 'd'] }, expected: { count: 5, more: 3 } },
  { data: { count: 1, tasks: [task('a'), task('b')] }, expected: { count: 1, more: 0 } },
  { data: { count: '5', tasks: [task('a')] }, expected: null },
  { data: { count: 5, tasks: [{ text: 'no id' }] }, expected: null },
  { data: { count: 5, tasks: 'a' }, expected: null },
  { data: null, expected: null },
])('a burst of $data', ({ data, expected }) => {
  const row = item('a1', { type: 'task_assigned', data });
  if (expected) expect(burstOf(row)).toMatchObject(expected);
  else expect(burstOf(row)).toBeNull();
  expect(burstOf(row)).toBe(burstOf(row));
});
