import { getCurrentDateTimeString, getTodayString } from '../lib/dates';
import type { SqlConnection, SqlRow, SqlStatement } from '../platform/sqlite';
import { parseLocalListSortModes } from './listSortModes';
import { changeEntry } from './loggedUpdate';
import { groupRows } from './rowConverters';
import { addMissingColumns, columnNames, createTable, type TableName } from './schema';
import { seedSortKeys } from './seeds';

// Every migration step first checks which columns exist: earlier builds used no transaction, so a file can be half
// migrated.

type Step = (db: SqlConnection) => Promise<void>;

const inOrder =
  (...steps: Step[]): Step =>
  async (db) => {
    for (const step of steps) await step(db);
  };

const create =
  (...tables: TableName[]): Step =>
  async (db) => {
    for (const table of tables) await createTable(db, table);
  };

const addCol =
  (table: TableName, ...columns: string[]): Step =>
  (db) =>
    addMissingColumns(db, table, columns);

const run =
  (sql: string): Step =>
  async (db) => {
    await db.run(sql);
  };

const shortenDateHeader: Step = async (db) => {
  const dateHeaderFormat = 'monthDayCompact';
  await db.run('UPDATE settings SET dateHeaderFormat = ? WHERE id = 1', [dateHeaderFormat]);
  await db.run(...changeEntry('settings', '1', 'update', { dateHeaderFormat }, getCurrentDateTimeString()));
};

const hasSortOrder = async (db: SqlConnection, table: TableName) =>
  (await columnNames(db, table)).includes('sortOrder');

const numberTasks: Step = async (db) => {
  if (!(await hasSortOrder(db, 'tasks'))) return;
  await db.run(
    `UPDATE tasks SET sortOrder = place.number FROM (
       SELECT id, ROW_NUMBER() OVER (PARTITION BY dateString ORDER BY createdDate, id) - 1 AS number
       FROM tasks WHERE deletedAt IS NULL
     ) AS place WHERE place.id = tasks.id AND tasks.sortOrder IS NULL`,
  );
};

const keyRows = (table: TableName, rows: SqlRow[], stampSql: string): SqlStatement[] => {
  const keys = seedSortKeys(rows.length);
  return rows.map(({ id }, index) => [
    `UPDATE ${table} SET sortKey = ?, sortKeyUpdatedAt = ${stampSql} WHERE id = ?`,
    [keys[index], id],
  ]);
};

/** Gives each day's rows sort keys in the order of their old numbers (`sortOrder`). */
async function keyDays(db: SqlConnection, table: 'tasks' | 'notes', order: string): Promise<void> {
  const { rows } = await db.run(
    `SELECT id, dateString FROM ${table} WHERE deletedAt IS NULL ORDER BY ${order}, createdDate, id`,
  );
  const days = groupRows(
    rows,
    (row) => row,
    ({ dateString }) => dateString,
  );
  for (const day of Object.values(days)) await db.runBatch(keyRows(table, day, 'COALESCE(updatedDate, createdDate)'));
}

async function keyAll(db: SqlConnection, table: 'lists' | 'schedule_options'): Promise<void> {
  const { rows } = await db.run(`SELECT id FROM ${table} WHERE deletedAt IS NULL ORDER BY sortOrder, id`);
  await db.runBatch(keyRows(table, rows, `'${getCurrentDateTimeString()}'`));
}

/**
 * Replaces a table's `sortOrder` numbers by sort keys. A table without `sortOrder` is skipped: it has sort keys
 * already, or an earlier step has just created it.
 */
const replaceNumbers =
  (table: TableName, keyTable: Step): Step =>
  async (db) => {
    if (!(await hasSortOrder(db, table))) return;
    await keyTable(db);
    await db.run(`ALTER TABLE ${table} DROP COLUMN sortOrder`);
  };

const replaceSortOrder = inOrder(
  addCol('tasks', 'sortKey', 'completedUpdatedAt', 'sortKeyUpdatedAt'),
  addCol('lists', 'sortKey', 'sortKeyUpdatedAt'),
  addCol('schedule_options', 'sortKey', 'sortKeyUpdatedAt'),
  addCol('notes', 'sortKey', 'sortKeyUpdatedAt'),
  run(`UPDATE tasks SET completedUpdatedAt = COALESCE(updatedDate, completedDate, createdDate)
       WHERE completed = 1 AND completedUpdatedAt IS NULL`),
  replaceNumbers('tasks', (db) => keyDays(db, 'tasks', 'sortOrder NULLS LAST')),
  replaceNumbers('notes', (db) => keyDays(db, 'notes', 'sortOrder NULLS FIRST')),
  replaceNumbers('lists', (db) => keyAll(db, 'lists')),
  replaceNumbers('schedule_options', (db) => keyAll(db, 'schedule_options')),
  // Unsent changes contain the old `sortOrder` numbers, which the service no longer accepts.
  run('DELETE FROM change_log WHERE synced = 0'),
);

const notifyOnTime: Step = async (db) => {
  const updatedAt = getCurrentDateTimeString();
  await db.run('UPDATE settings SET defaultNotifyBefore = 0, updatedAt = ? WHERE id = 1', [updatedAt]);
  await db.run(...changeEntry('settings', '1', 'update', { defaultNotifyBefore: 0, updatedAt }, updatedAt));
};

const fillFirstDueDate: Step = async (db) => {
  const today = getTodayString();
  const open = 'firstDueDate IS NULL AND deletedAt IS NULL AND COALESCE(completed, 0) = 0';
  await db.run(
    `UPDATE tasks SET firstDueDate = MIN(SUBSTR(createdDate, 1, 10), dateString)
     WHERE ${open} AND createdDate IS NOT NULL AND dateString <= ?`,
    [today],
  );
  await db.run(`UPDATE tasks SET firstDueDate = dateString WHERE ${open} AND dateString > ?`, [today]);
};

/**
 * Adds the user's colour, visibility and sort mode to `list_user_prefs`. The table's first layout only had the sort
 * key, with a single `dirty` flag.
 */
const splitListPrefs: Step = async (db) => {
  const columns = await columnNames(db, 'list_user_prefs');
  if (columns.includes('dirty') && !columns.includes('sortKeyDirty'))
    await db.run('ALTER TABLE list_user_prefs RENAME COLUMN dirty TO sortKeyDirty');
  await addMissingColumns(db, 'list_user_prefs', [
    'color',
    'colorDirty',
    'hiddenFromAll',
    'hiddenFromAllDirty',
    'sortMode',
    'sortModeDirty',
  ]);
};

/** Turns the sort modes that were only kept on this device into the user's preferences, marked for the next push. */
const adoptLocalSortModes: Step = async (db) => {
  if (!(await columnNames(db, 'settings')).includes('localListSortModes')) return;
  const { rows } = await db.run('SELECT localListSortModes FROM settings WHERE id = 1');
  for (const [listId, sortMode] of Object.entries(parseLocalListSortModes(rows[0]?.localListSortModes))) {
    await db.run(
      `INSERT INTO list_user_prefs (listId, sortMode, sortModeDirty) VALUES (?, ?, 1)
       ON CONFLICT (listId) DO UPDATE SET sortMode = excluded.sortMode, sortModeDirty = 1`,
      [listId, sortMode],
    );
  }
  await db.run('UPDATE settings SET localListSortModes = NULL WHERE id = 1');
};

const addSeparateNotes: Step = async (db) => {
  if ((await columnNames(db, 'settings')).includes('separateNotes')) return;
  await db.run('ALTER TABLE settings ADD COLUMN separateNotes INT DEFAULT 0');
};

/** The migration steps, each under the version number that the file has after it. */
const MIGRATION_STEPS: Record<number, Step | undefined> = {
  16: addCol('settings', 'newTaskPosition'),
  17: shortenDateHeader,
  18: addCol('settings', 'updatedAt'),
  19: numberTasks,
  20: create('attachments'),
  21: addCol(
    'attachments',
    'originThumbName',
    'remoteThumbName',
    'uploadAttempts',
    'uploadError',
    'hasRemoteThumbnail',
    'downloadUrlCachedAt',
  ),
  22: addCol('attachments', 'originalName'),
  23: create('notes'),
  24: replaceSortOrder,
  25: inOrder(addCol('tasks', 'pinned', 'pinnedUpdatedAt'), addCol('notes', 'pinned', 'pinnedUpdatedAt')),
  26: addCol('notes', 'archivedDate', 'archivedUpdatedAt'),
  27: addCol('notes', 'bodyCrdt', 'bodyCrdtUpdatedAt'),
  28: inOrder(
    addCol('tasks', 'ownerId', 'authorUserId', 'lastEditedByUserId'),
    addCol('notes', 'ownerId', 'authorUserId', 'lastEditedByUserId'),
    addCol('lists', 'ownerId', 'authorUserId', 'lastEditedByUserId'),
  ),
  29: addCol('lists', 'sortMode', 'sortModeUpdatedAt'),
  30: addCol('settings', 'lastKeyboardHeight'),
  31: create('bookmarks'),
  32: addCol('settings', 'composerSlotLeft', 'composerSlotRight'),
  33: addSeparateNotes,
  34: run('UPDATE settings SET separateNotes = 1 WHERE id = 1'),
  35: addCol('settings', 'editOnTap'),
  36: notifyOnTime,
  37: inOrder(addCol('tasks', 'firstDueDate'), fillFirstDueDate),
  38: addCol('settings', 'showTrailingDays'),
  39: addCol('tasks', 'assigneeUserIds', 'assigneesUpdatedAt'),
  40: addCol('settings', 'defaultListIdMobile'),
  41: create('sharing_snapshot'),
  42: addCol('settings', 'hideCompletedMobile'),
  43: create('list_user_prefs'),
  44: addCol('settings', 'localListSortModes'),
  45: addCol('settings', 'telemetryEnabledMobile'),
  46: addCol('settings', 'notifyAssignments', 'notifyShareInvites'),
  47: inOrder(create('list_user_prefs'), splitListPrefs, adoptLocalSortModes),
  48: addCol('tasks', 'dateStringUpdatedAt'),
  49: addCol('notes', 'dateStringUpdatedAt'),
  50: addCol('settings', 'highlightTrailing'),
  51: addCol('settings', 'shortListNames'),
  52: create('feed_outbox', 'feed_meta'),
  53: inOrder(
    addCol('attachments', 'durationMs'),
    run(`UPDATE attachments SET kind = 'video'
         WHERE uploadStatus = 'remote' AND kind = 'file' AND LOWER(mimeType) LIKE 'video/%'`),
  ),
  54: addCol('settings', 'notifyAssignmentsGrouped'),
};

/**
 * Migrates a file from one version to another. False when a step is missing: the caller then creates the tables anew.
 * If the file's version is later than `to`, only its version number changes.
 */
export async function tryRunMigrations(db: SqlConnection, from: number, to: number): Promise<boolean> {
  for (let version = from + 1; version <= to; version++) {
    const step = MIGRATION_STEPS[version];
    if (!step) return false;
    console.info(`[DatabaseUtils][migrations] running migration to v${version}`);
    await step(db);
  }
  await db.run('UPDATE meta SET version = ? WHERE id = 1', [to]);
  return true;
}
