import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { telemetry } from '../telemetry/telemetry';
import { tolvoBookmarksForward, tolvoNotesForward, tolvoTasksForward } from './moveForward';
import { withTolvoLock } from './queue';

const TODAY = '2027-01-01';
const PAST = '2026-12-31';
const AT = `${PAST}T08:00:00.000Z`;
const dated = { dateString: PAST, createdDate: AT, updatedDate: AT };

let db: TestDatabase;
beforeEach(async () => {
  // Already the new day in Vilnius.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T22:30:00Z') });
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(telemetry, 'metric');
  vi.spyOn(telemetry, 'track');
  db = await openTestDatabase();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const days = async (table: string) =>
  Object.fromEntries((await db.rows(`SELECT id, dateString FROM ${table}`)).map((row) => [row.id, row.dateString]));

test('unfinished items of past days move to today, and nothing else about them changes', async () => {
  const open = { ...dated, firstDueDate: PAST, dateStringUpdatedAt: AT, completed: null, time: AT };
  await db.insert('tasks', { id: 'open', ...open });
  await db.insert('tasks', { id: 'done', ...dated, completed: 1 });
  await db.insert('tasks', { id: 'gone', ...dated, deletedAt: AT });
  await db.insert('tasks', { id: 'planned', ...dated, dateString: '2027-01-02' });
  await db.insert('notes', { id: 'note', ...dated });
  await db.insert('notes', { id: 'archived', ...dated, archivedDate: AT });
  await db.insert('bookmarks', { id: 'bookmark', ...dated });

  expect(await tolvoTasksForward('cold')).toEqual({
    movedIds: ['open'],
    movedTasks: [{ id: 'open', dateString: PAST, time: AT }],
  });
  expect(await tolvoNotesForward('cold')).toMatchObject({ movedNotes: [{ id: 'note', dateString: PAST }] });
  expect(await tolvoBookmarksForward('cold')).toMatchObject({ movedBookmarks: [{ id: 'bookmark', dateString: PAST }] });

  expect(await db.row('tasks', 'open')).toMatchObject({ ...open, dateString: TODAY });
  expect(await days('tasks')).toEqual({ open: TODAY, done: PAST, gone: PAST, planned: '2027-01-02' });
  expect(await days('notes')).toEqual({ note: TODAY, archived: PAST });
  expect(await db.rows('SELECT * FROM change_log')).toEqual([]);
  expect(telemetry.metric).toHaveBeenLastCalledWith('tolvo.run', expect.any(Number), {
    count: 1,
    trigger: 'cold',
    kind: 'bookmark',
  });

  expect(await tolvoTasksForward()).toEqual({ movedIds: [], movedTasks: [] });
  expect(telemetry.metric).toHaveBeenLastCalledWith('tolvo.run', expect.any(Number), { count: 0, trigger: 'unknown' });
});

test('what the user finished or moved while the run waited stays where it is', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  for (const id of ['done', 'postponed', 'open']) await db.insert('tasks', { id, ...dated });
  let finishEntry = () => {};
  const entry = withTolvoLock(() => new Promise<void>((done) => (finishEntry = done)));
  const run = tolvoTasksForward();
  await new Promise((done) => setTimeout(done));
  await db.run("UPDATE tasks SET completed = 1 WHERE id = 'done'");
  await db.run("UPDATE tasks SET dateString = '2027-01-02' WHERE id = 'postponed'");
  finishEntry();
  await entry;

  expect((await run).movedIds).toHaveLength(3);
  expect(await days('tasks')).toEqual({ done: PAST, postponed: '2027-01-02', open: TODAY });
  expect(warn).toHaveBeenCalledTimes(2);
});

test('a run that fails moves nothing and does not reject', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await db.insert('tasks', { id: 'a', ...dated });
  await db.insert('tasks', { id: 'b', ...dated });
  await db.run(
    "CREATE TRIGGER stop BEFORE UPDATE ON tasks WHEN NEW.id = 'b' BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );

  expect(await tolvoTasksForward('pull')).toEqual({ movedIds: [], movedTasks: [], error: expect.any(Error) });
  expect(await days('tasks')).toEqual({ a: PAST, b: PAST });
  expect(telemetry.track).toHaveBeenCalledWith(
    'tolvo.failure',
    expect.objectContaining({ trigger: 'pull', message: expect.stringContaining('disk full'), code: null }),
  );
});
