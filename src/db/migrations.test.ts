import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeSqlite } from '../../tests/nodeSqlite';
import { createOldDatabase, OLD_ROWS } from '../../tests/oldDatabase';
import type { SqlConnection, SqlRow } from '../platform/sqlite';
import { fullRowInsert } from './fullRow';
import { tryRunMigrations } from './migrations';
import { createTables, SCHEMA_VERSION, TABLE_NAMES } from './schema';

let sqlite: ReturnType<typeof nodeSqlite>;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-12T07:30:00Z') });
  vi.spyOn(console, 'info').mockImplementation(() => {});
  sqlite = nodeSqlite();
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  sqlite.dispose();
});

const rowsOf = async (db: SqlConnection, sql: string) => (await db.run(sql)).rows.map((row) => ({ ...row }));

/** Each table's columns with their declarations, by name. */
async function layoutOf(db: SqlConnection): Promise<Record<string, Record<string, SqlRow>>> {
  const layout: Record<string, Record<string, SqlRow>> = {};
  for (const table of TABLE_NAMES) {
    const columns = await rowsOf(db, `PRAGMA table_info(${table})`);
    layout[table] = Object.fromEntries(columns.map(({ cid, name, ...declaration }) => [name, declaration]));
  }
  return layout;
}

/** Runs `change` on a file of that version before it is migrated. */
async function migrate(version: number, change?: (db: SqlConnection) => Promise<unknown>): Promise<SqlConnection> {
  const db = await createOldDatabase(sqlite, version);
  await change?.(db);
  expect(await tryRunMigrations(db, version, SCHEMA_VERSION), 'MIGRATION_STEPS lacks a step').toBe(true);
  return db;
}

/** The layout that installed apps of the present version have. */
async function installedLayout() {
  const other = nodeSqlite();
  const layout = await layoutOf(await createOldDatabase(other, SCHEMA_VERSION));
  other.dispose();
  return layout;
}

test('the tables are those that installed apps of this version have', async () => {
  const fresh = sqlite.open({ name: 'fresh' });
  await createTables(fresh);
  expect(
    await layoutOf(fresh),
    `The tables have changed, and apps with version ${SCHEMA_VERSION} would not start with them. Raise SCHEMA_VERSION, ` +
      'let a step in MIGRATION_STEPS make the change, and add it to SINCE_54 in tests/oldDatabase.ts.',
  ).toEqual(await installedLayout());
});

const VERSIONS = Array.from({ length: SCHEMA_VERSION - 15 }, (_, index) => 15 + index);
/** The version that brought the table, for tables that not every old file has. */
const BROUGHT_IN: Record<string, number> = { notes: 23, attachments: 20, bookmarks: 31, list_user_prefs: 43 };

test.each(VERSIONS)(
  'a file of version %i keeps its rows and their order, and ends with the present layout',
  async (version) => {
    const db = await migrate(version);

    const expected = await installedLayout();
    if (version < 33) expected.settings.separateNotes.dflt_value = '0';
    expect(await layoutOf(db)).toEqual(expected);

    for (const [table, oldRows] of Object.entries(OLD_ROWS)) {
      const order = expected[table].sortKey ? 'ORDER BY sortKey' : '';
      const found = await rowsOf(db, `SELECT * FROM ${table} ${order}`);
      const kept = version >= (BROUGHT_IN[table] ?? 0) ? oldRows : [];
      // Old files have numbers instead of sort keys, so only the order is compared.
      expect(found).toMatchObject(kept.map(({ sortKey, ...row }) => row));
    }
    expect(await rowsOf(db, 'SELECT version FROM meta')).toEqual([{ version: SCHEMA_VERSION }]);
    expect((await rowsOf(db, 'SELECT separateNotes, defaultNotifyBefore FROM settings'))[0]).toEqual({
      separateNotes: 1,
      defaultNotifyBefore: version < 36 ? 0 : null,
    });
  },
);

test('there is no way from version 14', async () => {
  const db = await createOldDatabase(sqlite, 15);
  expect(await tryRunMigrations(db, 14, SCHEMA_VERSION)).toBe(false);
});

test('numbers become keys, unsent changes go, and deleted rows stay without a key', async () => {
  const task = (id: string, hour: number, sortOrder: number | null) =>
    fullRowInsert('tasks', { id, dateString: '2026-03-11', createdDate: `2026-03-11T0${hour}:00:00Z`, sortOrder });
  const db = await migrate(15, async (old) => {
    // A task without a number is placed by its time of creation.
    await old.runBatch([task('second', 2, null), task('third', 1, 5), task('first', 0, null), task('gone', 3, 0)]);
    await old.run("UPDATE tasks SET deletedAt = 'x' WHERE id = 'gone'");
    await old.run(
      "INSERT INTO change_log (entityType, entityId, operation, clientTimestamp) VALUES ('task', 'first', 'delete', 'x')",
    );
  });

  expect(await rowsOf(db, "SELECT id, sortKey FROM tasks WHERE dateString = '2026-03-11' ORDER BY sortKey")).toEqual([
    { id: 'gone', sortKey: null },
    { id: 'first', sortKey: 'a0' },
    { id: 'second', sortKey: 'a1' },
    { id: 'third', sortKey: 'a2' },
  ]);
  // The only log entry left is from a later migration step, which changes a setting.
  expect(await rowsOf(db, 'SELECT entityType, payload FROM change_log')).toEqual([
    { entityType: 'settings', payload: '{"defaultNotifyBefore":0,"updatedAt":"2026-03-12T07:30:00.000Z"}' },
  ]);
});

test('a file whose tables were keyed before a migration broke off keeps its keys', async () => {
  const db = await migrate(15, async (old) => {
    await old.run('ALTER TABLE tasks DROP COLUMN sortOrder');
    await old.run('ALTER TABLE tasks ADD COLUMN sortKey TEXT');
    await old.run("UPDATE tasks SET sortKey = 'b' || id");
  });
  expect(await rowsOf(db, 'SELECT sortKey FROM tasks ORDER BY id')).toEqual([
    { sortKey: 'ba' },
    { sortKey: 'bb' },
    { sortKey: 'bc' },
  ]);
});

test('open tasks get their first due day', async () => {
  const db = await migrate(36, async (old) => {
    await old.run('DELETE FROM tasks');
    const createdDate = '2026-03-05T22:30:00.000Z';
    for (const [id, dateString, completed, created] of [
      ['overdue', '2026-03-11', 0, createdDate],
      ['planned', '2026-03-13', null, createdDate],
      ['done', '2026-03-11', 1, createdDate],
      ['unknown', '2026-03-11', 0, null],
    ] as const)
      await old.run(...fullRowInsert('tasks', { id, dateString, completed, createdDate: created }));
  });
  const found = await rowsOf(db, 'SELECT id, firstDueDate FROM tasks');
  expect(Object.fromEntries(found.map(({ id, firstDueDate }) => [id, firstDueDate]))).toEqual({
    overdue: '2026-03-05',
    planned: '2026-03-13',
    done: null,
    unknown: null,
  });
});

test("this device's sort modes become the user's own and wait for their push", async () => {
  const db = await migrate(46, (old) =>
    old.run('UPDATE settings SET localListSortModes = ?', [
      JSON.stringify({ l1: 'alphabetical', m: 'reminder', n: 'manual' }),
    ]),
  );
  expect(
    await rowsOf(db, 'SELECT listId, sortKey, sortKeyDirty, sortMode, sortModeDirty FROM list_user_prefs'),
  ).toEqual([
    { listId: 'l1', sortKey: 'a5', sortKeyDirty: 1, sortMode: 'alphabetical', sortModeDirty: 1 },
    { listId: 'm', sortKey: null, sortKeyDirty: 0, sortMode: 'reminder', sortModeDirty: 1 },
  ]);
  expect(await rowsOf(db, 'SELECT localListSortModes FROM settings')).toEqual([{ localListSortModes: null }]);
});

test('videos that the service listed as files become videos', async () => {
  const db = await migrate(52, async (old) => {
    for (const [id, uploadStatus] of [
      ['theirs', 'remote'],
      ['mine', 'confirmed'],
    ])
      await old.run(
        ...fullRowInsert('attachments', {
          ...OLD_ROWS.attachments![0],
          id,
          kind: 'file',
          mimeType: 'VIDEO/MP4',
          uploadStatus,
        }),
      );
  });
  expect(await rowsOf(db, "SELECT id, kind FROM attachments WHERE id <> 'f' ORDER BY id")).toEqual([
    { id: 'mine', kind: 'file' },
    { id: 'theirs', kind: 'video' },
  ]);
});
