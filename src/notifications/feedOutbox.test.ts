import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { setFeedMeta } from '../db/feedStore';
import type { Task } from '../db/records';
import { setInitialUploadCompleted } from '../db/syncMeta';
import { AuthManager } from '../sync/authManager';
import { syncApi } from '../sync/syncApi';
import { syncNow } from '../sync/syncEngine';
import { clearFeedOutbox, closePastDays, enqueueFeedEntries, flushFeedOutbox, recordDayJournal } from './feedOutbox';
import type { FeedEntry } from './records';

const TODAY = '2026-12-23';
const NOW = Date.parse(`${TODAY}T10:00:00Z`);

let app: TestApp;
/** The dedupe keys of the entries in each request. */
let posted: string[][];
/** How the service answers the next requests. When the list is empty, it accepts them. */
let plans: Array<number | 'offline' | Response | Promise<void>>;

const reminder = (name: string): FeedEntry => ({
  type: 'reminder_rang',
  dedupeKey: `reminder:${name}`,
  title: name,
  body: '',
  data: { taskId: name },
});
const reminders = (count: number) =>
  Array.from({ length: count }, (_, index) => reminder(String(index).padStart(3, '0')));

async function answer(_url: string, request: { body: string }) {
  const { entries } = JSON.parse(request.body) as { entries: FeedEntry[] };
  posted.push(entries.map(({ dedupeKey }) => dedupeKey));
  const plan = plans.shift();
  if (plan === 'offline') throw new TypeError('Network request failed');
  if (plan instanceof Response) return plan;
  await plan;
  const isTaken = typeof plan !== 'number';
  const createdAt = new Date(NOW).toISOString();
  const notifications = entries.map((entry) => ({ ...entry, id: `made ${entry.dedupeKey}`, createdAt, quiet: true }));
  return Response.json({ success: isTaken, data: { notifications }, requestId: 'r' }, { status: isTaken ? 200 : plan });
}

const waiting = async () => (await app.rows('SELECT dedupeKey FROM feed_outbox')).map(({ dedupeKey }) => dedupeKey);
const shown = () => {
  const { items, pending } = app.getState().notifications;
  return { items: items.length, pending: Object.keys(pending).length };
};

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  posted = [];
  plans = [];
  vi.stubGlobal('fetch', vi.fn(answer));
  app = await openTestApp();
  await AuthManager.setTokens('access', 'refresh');
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('an entry is posted once, and shown from what the service made of it', async () => {
  await Promise.all([enqueueFeedEntries([reminder('a')]), enqueueFeedEntries([reminder('a')])]);
  expect(posted).toEqual([['reminder:a']]);
  expect(await waiting()).toEqual([]);
  expect(shown()).toEqual({ items: 1, pending: 0 });
});

test('refused entries go, those that did not arrive wait, and what arrived shows', async () => {
  plans = [400, 'offline'];
  await enqueueFeedEntries(reminders(60));
  expect(await waiting()).toHaveLength(10);
  plans = [Promise.resolve(), 'offline'];
  await enqueueFeedEntries(reminders(120).slice(60));
  expect(posted.map(({ length }) => length)).toEqual([50, 10, 50, 20]);
  expect(await waiting()).toHaveLength(20);
  expect(shown()).toEqual({ items: 50, pending: 20 });

  plans = [];
  await flushFeedOutbox();
  expect(await waiting()).toEqual([]);
  expect(shown()).toEqual({ items: 70, pending: 0 });
});

test.each([400, 404])('a page that answers with %i in the place of the service drops nothing', async (status) => {
  plans = [new Response('<h1>Welcome!</h1>', { status })];
  await enqueueFeedEntries([reminder('a')]);
  expect(await waiting()).toEqual(['reminder:a']);
  await flushFeedOutbox();
  expect(await waiting()).toEqual([]);
});

test('a day that closes while its opening is on its way is posted again', async () => {
  let arrive = () => {};
  plans = [new Promise((resolve) => (arrive = resolve))];
  const tasksByDate = { [TODAY]: [{ id: 't' }] } as unknown as Record<string, Task[]>;
  const model = { title: 'Good morning', message: 'One task' };
  const opened = recordDayJournal({ model, todayDate: TODAY, tasksByDate });
  await vi.waitFor(() => expect(posted).toHaveLength(1));

  const tomorrow = recordDayJournal({ model: null, todayDate: '2026-12-24', tasksByDate });
  await vi.waitFor(async () => expect(await app.rows('SELECT value FROM feed_meta')).toEqual([{ value: TODAY }]));
  arrive();
  await Promise.all([opened, tomorrow]);
  expect(posted).toEqual([[`day:${TODAY}`], [`day:${TODAY}`]]);
  const [, { body }] = vi.mocked(fetch).mock.lastCall as unknown as [string, { body: string }];
  expect(JSON.parse(body).entries[0]).toMatchObject({
    title: 'Good morning',
    data: { open: { carried: 0, fresh: 0 }, close: { done: 0, carriedOn: 1 } },
  });
  expect(await waiting()).toEqual([]);
});

test('days without tasks are closed without a word', async () => {
  await setFeedMeta('dayClosedThrough', '2026-12-01');
  await recordDayJournal({ model: null, todayDate: TODAY, tasksByDate: {} });
  expect(posted).toEqual([]);
  expect(await app.rows('SELECT value FROM feed_meta')).toEqual([{ value: '2026-12-22' }]);
});

test('who signs in on a phone whose last user was offline has no days of theirs closed', async () => {
  await setInitialUploadCompleted();
  const pulls = vi.spyOn(syncApi, 'pull').mockRejectedValueOnce(new TypeError('Network request failed'));
  const closing = closePastDays();
  await vi.waitFor(() => expect(pulls).toHaveBeenCalled());
  clearFeedOutbox();
  pulls.mockResolvedValue({ changes: [], cursor: '1', hasMore: false });
  await syncNow('pull');
  await closing;
  expect(await app.rows('SELECT value FROM feed_meta')).toEqual([]);
});

test('a sign-out during a post leaves nothing behind, and nothing is recorded without a user', async () => {
  let arrive = () => {};
  plans = [new Promise((resolve) => (arrive = resolve))];
  const recorded = enqueueFeedEntries(reminders(60));
  await vi.waitFor(() => expect(posted).toHaveLength(1));
  clearFeedOutbox();
  arrive();
  await recorded;
  expect(posted).toHaveLength(1);
  expect(await waiting()).toEqual([]);
  expect(shown()).toEqual({ items: 0, pending: 0 });

  await AuthManager.clearTokens();
  await enqueueFeedEntries([reminder('late')]);
  expect(await waiting()).toEqual([]);
});

// Must stay the last test: the outbox remembers a missing endpoint for as long as the app runs.
test('a service without the endpoint is asked once; the entries still show', async () => {
  plans = [404];
  await enqueueFeedEntries([reminder('a')]);
  await enqueueFeedEntries([reminder('b')]);
  expect(posted).toHaveLength(1);
  expect(shown()).toEqual({ items: 0, pending: 2 });
});
