import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { getSyncMeta } from '../db/syncMeta';
import { provideDevice } from '../platform/device';
import { pullRemoteChanges } from './pull';
import { syncApi } from './syncApi';
import { newRun } from './syncRun';

const AT = '2026-03-10T08:00:00.000Z';

let db: TestDatabase;
beforeEach(async () => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  db = await openTestDatabase();
  provideDevice(nodeDevice());
  await db.insert('tasks', { id: 't', text: 'Call', dateString: '2026-03-10', createdDate: AT, updatedDate: AT });
});
afterEach(() => {
  db.close();
  vi.restoreAllMocks();
});

test.each([
  { story: 'went through', next: () => ({ cursor: '1', hasMore: false }), isKept: false },
  { story: 'got no further', next: () => ({ cursor: '1', hasMore: true }), isKept: true },
  { story: 'never ended', next: (page: number) => ({ cursor: `${page}`, hasMore: true }), isKept: true },
])('after a pull of everything that $story, a row that it did not bring is kept: $isKept', async ({ next, isKept }) => {
  // All pages are empty.
  let page = 0;
  vi.spyOn(syncApi, 'pull').mockImplementation(async () => ({ changes: [], ...next(++page) }));

  await pullRemoteChanges({ ...newRun(true), clientId: (await getSyncMeta())!.clientId });

  expect((await db.row('tasks', 't')).deletedAt === null).toBe(isKept);
});
