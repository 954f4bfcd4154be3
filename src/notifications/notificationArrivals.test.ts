import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { initI18n } from '../i18n/i18n';
import type { Subscription } from '../platform/subscription';
import { AuthManager } from '../sync/authManager';
import { _setActiveToastRef, type ToastOperations, type ToastRecord } from '../ui/toast';
import { startNotificationArrivals } from './notificationArrivals';
import { clearNotifications, receiveNotification, refetchNotifications } from './notificationFeed';
import { setNotificationsScreenFocused } from './notificationToasts';
import type { NotificationItem } from './records';

let app: TestApp;
let toasts: Map<string, string>;
let feed: NotificationItem[];
let arrivals: Subscription;

const item = (id: string, fields: Partial<NotificationItem> = {}): NotificationItem => ({
  id,
  type: 'tip',
  title: id,
  body: '',
  createdAt: '2026-12-23T10:00:00Z',
  ...fields,
});
const assigned = (id: string, by: string, fields = {}) =>
  item(id, { type: 'task_assigned', body: `Do ${id}`, actor: { id: by, userId: by, displayName: by }, ...fields });
const push = (fields: object) =>
  app.device.act.receivePush({ title: 'T', body: 'B', data: {}, ...fields } as Parameters<
    typeof app.device.act.receivePush
  >[0]);
const shown = () => [...toasts.values()];
const settled = () => new Promise((resolve) => setTimeout(resolve, 30));

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-23T10:00:00Z') });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  initI18n('en');
  toasts = new Map();
  _setActiveToastRef({
    show: ({ id = '', title, message }: ToastRecord) => {
      toasts.set(id, message ? `${title}: ${message}` : `${title}`);
      return id;
    },
    dismiss: (id: string) => void toasts.delete(id),
    isLive: (id: string) => toasts.has(id),
  } as Partial<ToastOperations> as ToastOperations);
  feed = [];
  vi.stubGlobal('fetch', async () =>
    Response.json({ success: true, data: { notifications: feed, unreadCount: 0, nextCursor: null } }),
  );
  app = await openTestApp();
  await AuthManager.setTokens('access', 'refresh');
  app.dispatch({ type: 'auth/initialize/fulfilled', payload: { isAuthenticated: true, user: { id: 'me' } } });
  await refetchNotifications();
  arrivals = startNotificationArrivals();
});
afterEach(() => {
  arrivals.remove();
  clearNotifications();
  setNotificationsScreenFocused(false);
  _setActiveToastRef(null);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('each version shows once, by whichever road it comes', async () => {
  receiveNotification(item('a', { title: 'T', body: 'B' }));
  expect(shown()).toEqual(['T: B']);
  toasts.clear();
  push({ id: 'a' });
  await settled();
  expect(shown()).toEqual([]);
  receiveNotification(item('a', { title: 'T again', createdAt: '2026-12-23T10:05:00Z' }));
  expect(shown()).toEqual(['T again']);
  receiveNotification(item('b', { quiet: true }));
  receiveNotification(item('c', { readAt: 'now' }));
  expect(shown()).toEqual(['T again']);
});

test('nothing shows over the notifications themselves, in the background, or against the settings', async () => {
  receiveNotification(item('before'));
  setNotificationsScreenFocused(true);
  receiveNotification(item('a'));
  expect(shown()).toEqual([]);
  setNotificationsScreenFocused(false);
  app.device.act.setLifecycle('background');
  receiveNotification(item('b'));
  app.device.act.setLifecycle('active');
  app.dispatch({ type: 'settings/setNotifyPref', payload: { field: 'notifyAssignments', enabled: false } });
  receiveNotification(assigned('c', 'Ona'));
  push({ id: 'd', data: { type: 'tasks_assigned' } });
  await settled();
  expect(shown()).toEqual([]);
  receiveNotification(item('e', { type: 'share_invite' }));
  expect(shown()).toEqual(['e']);
});

test('what one person assigns in quick succession grows in one toast', () => {
  receiveNotification(assigned('a', 'Ona'));
  expect(shown()).toEqual(['a: Do a']);
  for (const [id, fields] of [
    ['b', {}],
    [
      'c',
      {
        data: {
          count: 3,
          tasks: [
            { id: 'x', text: 'X' },
            { id: 'y', text: 'Y' },
          ],
        },
      },
    ],
  ] as const) {
    vi.setSystemTime(Date.now() + 4000);
    receiveNotification(assigned(id, 'Ona', fields));
  }
  receiveNotification(assigned('d', 'Rasa'));
  expect(shown()).toEqual(['Ona assigned you 5 tasks: X, Y, Do b +2 more', 'd: Do d']);
  vi.setSystemTime(Date.now() + 6000);
  receiveNotification(assigned('e', 'Ona'));
  expect(shown()).toHaveLength(3);
});

test('what the service takes back leaves the feed and its toast', async () => {
  feed = [item('old', { readAt: 'now' })];
  await refetchNotifications();
  const told = [assigned('a', 'Ona'), assigned('b', 'Ona'), item('c')].map((row) => ({
    ...row,
    createdAt: '2026-12-23T10:01:00Z',
  }));
  for (const row of told) receiveNotification(row);
  expect(shown()).toEqual(['Ona assigned you 2 tasks: Do b, Do a', 'c']);
  feed = [told[0], ...feed];
  await refetchNotifications();
  expect(shown()).toEqual(['a: Do a']);
  feed.shift();
  await refetchNotifications();
  expect(shown()).toEqual([]);
  expect(app.getState().notifications.items.map(({ id }) => id)).toEqual(['old']);
});

test.each([
  { what: 'whose row comes with the refetch', feed: [item('p', { title: 'Row' })], shows: ['Row'] },
  {
    what: 'of an invitation under another id',
    feed: [item('row', { type: 'share_invite', title: 'Row', data: { shareId: 's' } })],
    data: { type: 'share_invite', shareId: 's' },
    shows: ['Row'],
  },
  { what: 'without a row', feed: [], shows: ['T: B'] },
  { what: 'without a row and words', feed: [], title: '', body: null, shows: [] },
  { what: 'without an id', feed: [], id: 7, shows: [] },
  { what: 'with odd data', feed: [], data: 'x', shows: [] },
])('a push $what', async ({ what: _, feed: rows, shows, ...fields }) => {
  feed = rows;
  push({ id: 'p', ...fields });
  await settled();
  expect(shown()).toEqual(shows);
});

test('a push that a row has told of under another id stays silent, and so does one for who has left', async () => {
  receiveNotification(item('row', { title: 'T', body: 'B' }));
  toasts.clear();
  feed = [item('row', { title: 'T', body: 'B' })];
  push({ id: 'p' });
  await settled();
  expect(shown()).toEqual([]);
  push({ id: 'q', title: 'For somebody else' });
  app.dispatch({ type: 'auth/forceSignOut' });
  await settled();
  expect(shown()).toEqual([]);
});
