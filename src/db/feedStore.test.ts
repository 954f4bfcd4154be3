import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import {
  deleteFeedOutboxRowIfUnchanged,
  getFeedMeta,
  getFeedOutboxRow,
  getFeedOutboxRows,
  pruneFeedOutbox,
  putFeedOutboxRow,
  setFeedMeta,
} from './feedStore';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase();
});

const put = (dedupeKey: string, createdAt: string, payload = '{}') =>
  putFeedOutboxRow({ dedupeKey, type: 'day_open', payload, createdAt });
const keys = async () => (await getFeedOutboxRows()).map(({ dedupeKey }) => dedupeKey);

test('an entry recorded again keeps its place and survives the posting of its old text', async () => {
  await put('b', '2026-03-02');
  await put('a', '2026-03-01', '{"n":1}');
  await put('a', '2026-03-05', '{"n":2}');
  await deleteFeedOutboxRowIfUnchanged('a', '{"n":1}');

  expect(await keys()).toEqual(['a', 'b']);
  expect(await getFeedOutboxRow('a')).toMatchObject({ createdAt: '2026-03-01', entry: { n: 2 } });
});

test('pruning drops what is older than the cutoff, then the smallest keys of the oldest', async () => {
  await put('old', '2026-03-01');
  for (const key of ['c', 'a', 'b']) await put(key, '2026-03-02');

  await pruneFeedOutbox('2026-03-02', 2);

  expect(await keys()).toEqual(['b', 'c']);
});

test('an unreadable entry is dropped when the others are read', async () => {
  await put('broken', '2026-03-01', '{');
  await put('good', '2026-03-02');
  expect(await getFeedOutboxRow('broken')).toBeNull();
  expect(await keys()).toEqual(['good']);
  expect(await db.rows('SELECT dedupeKey FROM feed_outbox')).toEqual([{ dedupeKey: 'good' }]);
});

test('a value is kept under its key', async () => {
  expect(await getFeedMeta('greetedDay')).toBeNull();
  await setFeedMeta('greetedDay', '2026-03-01');
  await setFeedMeta('greetedDay', '2026-03-02');
  expect(await getFeedMeta('greetedDay')).toBe('2026-03-02');
});
