import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MediaSearch } from './mediaSearch';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

/** When `find` was called, in seconds since the start. */
let askedAt: number[];
let uploadedAt: number;
let search: MediaSearch;

const now = () => Math.round(performance.now() / SECOND);

beforeEach(() => {
  vi.useFakeTimers();
  askedAt = [];
  const start = now();
  search = new MediaSearch(async () => {
    askedAt.push(now() - start);
    return now() - start >= uploadedAt;
  });
});
afterEach(() => void vi.useRealTimers());

test.each([
  { upload: 'a quick one', ends: 3, atMost: 4 },
  { upload: 'one on a slow line', ends: 60, atMost: 75 },
])('a picture is found soon after $upload, and not asked for again', async ({ ends, atMost }) => {
  uploadedAt = ends;
  void search.look('a');
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(askedAt.at(-1)).toBeLessThanOrEqual(atMost);
});

test('what never comes is asked for about once a minute, and no more once the note is closed', async () => {
  uploadedAt = Number.POSITIVE_INFINITY;
  void search.look('a');
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(askedAt.length).toBeLessThan(80);
  search.stop();
  const { length } = askedAt;
  search.lookSoon();
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(askedAt).toHaveLength(length);
});

test('a sign from the service shortens a long wait, a hundred of them do not make it a storm', async () => {
  uploadedAt = 20 * 60;
  void search.look('a');
  await vi.advanceTimersByTimeAsync(uploadedAt * SECOND);
  search.lookSoon();
  await vi.advanceTimersByTimeAsync(SECOND);
  expect(askedAt.at(-1)).toBe(uploadedAt);

  uploadedAt = Number.POSITIVE_INFINITY;
  askedAt = [];
  void search.look('b');
  for (let sign = 0; sign < 100; sign++) {
    search.lookSoon();
    await vi.advanceTimersByTimeAsync(300);
  }
  expect(askedAt.length).toBeLessThan(15);
});
