import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PagedFile } from '../../browser/database/pagedFile';
import { createPageSqlite } from '../../browser/database/pageSqlite';
import { OLD_ROWS } from '../../tests/oldDatabase';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { shareConnection } from './connection';
import { fullRowInsert } from './fullRow';
import { acceptWrites } from './queue';
import { createTables, TABLE_NAMES } from './schema';
import { clearLocalDataOnLogout } from './wipe';

let db: TestDatabase;

beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  db = await openTestDatabase();
  for (const table of ['tasks', 'notes', 'bookmarks', 'attachments', 'list_user_prefs'] as const)
    for (const row of OLD_ROWS[table]!) await db.insert(table, row);
  await db.insert('change_log', { entityType: 'task', entityId: 'a', operation: 'delete', clientTimestamp: 'x' });
  await db.insert('feed_meta', { key: 'greetedDay' });
  await db.insert('sharing_snapshot', { id: 1, payload: '{}' });
  await db.run("UPDATE sync_meta SET lastSyncedCursor = '7', initialUploadCompleted = 1");
});

afterEach(() => {
  acceptWrites();
  vi.restoreAllMocks();
});

async function contents() {
  const found: Record<string, unknown[]> = {};
  for (const table of TABLE_NAMES) {
    const rows = await db.rows(`SELECT * FROM ${table}`);
    if (rows.length) found[table] = rows;
  }
  return found;
}

test('a wipe leaves a new device with the onboarding done', async () => {
  const before = await contents();
  await clearLocalDataOnLogout();
  const after = await contents();

  expect(Object.keys(after).sort()).toEqual(['lists', 'meta', 'schedule_options', 'settings', 'sync_meta']);
  expect(after.meta).toEqual(before.meta);
  expect(after.lists).toMatchObject([{ color: '#DE6E58' }, { color: '#6B8CEF' }, { color: '#F2C14E' }]);
  expect(after.schedule_options).toHaveLength(7);
  expect(after.settings).toMatchObject([{ hasCompletedOnboarding: 1, telemetryEnabledMobile: null }]);
  const [{ clientId }] = before.sync_meta as Array<{ clientId: string }>;
  expect(after.sync_meta).toMatchObject([{ lastSyncedCursor: null, initialUploadCompleted: 0 }]);
  expect(after.sync_meta).not.toMatchObject([{ clientId }]);
});

test('without new seeds only the identity and the settings are written', async () => {
  await clearLocalDataOnLogout({ reseedDefaults: false });
  expect(Object.keys(await contents()).sort()).toEqual(['meta', 'settings', 'sync_meta']);
});

test('a wipe that fails halfway leaves every row', async () => {
  const before = await contents();
  await db.run("CREATE TRIGGER stop BEFORE DELETE ON feed_meta BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  await expect(clearLocalDataOnLogout()).rejects.toThrow('disk full');
  expect(await contents()).toEqual(before);
});

test('no deleted text can be read from the file, however long ago it was deleted', async () => {
  const files = new Map<string, PagedFile>();
  const fileNamed = (name: string) => files.get(name) ?? files.set(name, new PagedFile(name)).get(name)!;
  const connection = (await createPageSqlite({ fileNamed })).open({ name: 'a' });
  await createTables(connection);
  shareConnection(connection);
  const text = 'The number of the safe';
  for (let id = 0; id < 500; id++) await connection.run(...fullRowInsert('tasks', { id: `${id}`, text }));
  await connection.run('DELETE FROM tasks WHERE id <> 7');

  await clearLocalDataOnLogout();
  const [file] = files.values();
  const content = Buffer.alloc(file.size);
  file.read(content, 0);
  expect(content.includes('Groceries')).toBe(true);
  expect(content.includes(text)).toBe(false);
});
