import { getCurrentDateTimeString } from '../lib/dates';
import type { SqlConnection, SqlRow } from '../platform/sqlite';
import { getDb } from './connection';
import { foldList } from './listFolding';
import { changeEntry } from './loggedUpdate';
import { submitWriter } from './queue';
import { SEEDED_LISTS, SEEDED_SCHEDULE_OPTIONS, scheduleOptionSeeds } from './seeds';

// Every new phone creates the same default lists and presets. An account has its own, so after a sign-in all of them
// would appear twice. The functions here merge or delete the duplicates.

export const nameKey = (name: string | null) => (name ?? '').trim().toLowerCase();
const marks = (values: readonly unknown[]) => values.map(() => '?').join(', ');

async function deleteLists(db: SqlConnection, ids: string[]): Promise<void> {
  if (ids.length) await db.run(`DELETE FROM lists WHERE id IN (${marks(ids)})`, ids);
}

async function foldSeededLists(): Promise<void> {
  const db = getDb();
  const { rows } = await db.run('SELECT id, list, isDefault, ownerId FROM lists WHERE deletedAt IS NULL');
  const isSeeded = ({ isDefault }: SqlRow) => isDefault === 1;
  // Somebody else's shared list may have the same name, and must not receive private items.
  const survivors = new Map(
    rows.filter((row) => !isSeeded(row) && !row.ownerId).map(({ id, list }) => [nameKey(list), id as string]),
  );
  const duplicates = rows.filter((row) => isSeeded(row) && survivors.has(nameKey(row.list)));
  if (!duplicates.length) return;

  const tag = '[DatabaseUtils][dedupDefaultLists]';
  console.info(`${tag} reassigning + dropping`, duplicates.length, 'duplicate seeded list(s)');
  for (const { id, list } of duplicates) await foldList(db, { from: id, to: survivors.get(nameKey(list))! });
}

/** Merges each default list into the user's own list of the same name. */
export async function dedupDefaultLists(): Promise<void> {
  await submitWriter(foldSeededLists);
}

/** SQL condition for a seeded list that the user has filled or changed: some row or change-log entry refers to it. */
const IS_USERS = [
  'id = (SELECT defaultListIdMobile FROM settings)',
  "EXISTS (SELECT 1 FROM change_log WHERE entityType = 'list' AND entityId = lists.id)",
  ...['tasks', 'notes', 'bookmarks'].map(
    (table) => `EXISTS (SELECT 1 FROM ${table} WHERE listId = lists.id AND deletedAt IS NULL)`,
  ),
].join(' OR ');

async function readSeededLists(db: SqlConnection): Promise<SqlRow[]> {
  const { rows } = await db.run(
    `SELECT id, list, color, sortKey, sortKeyUpdatedAt, hiddenFromAll, ${IS_USERS} AS isUsers
     FROM lists WHERE isDefault = 1 AND deletedAt IS NULL`,
  );
  return rows;
}

/** Makes a seeded list an ordinary one and logs it, so that the next push creates it at the service. */
async function promoteList(db: SqlConnection, row: SqlRow): Promise<void> {
  const { id, list, color, sortKey, sortKeyUpdatedAt, hiddenFromAll } = row;
  const payload = { list, color, sortKey, sortKeyUpdatedAt, hiddenFromAll: hiddenFromAll === 1, deletedAt: null };
  await db.run('UPDATE lists SET isDefault = 0 WHERE id = ?', [id]);
  await db.run(...changeEntry('list', id, 'insert', payload, getCurrentDateTimeString()));
}

/**
 * Turns default lists in use into ordinary ones, so that the next push sends them. Call it before a push: the service
 * does not know these lists yet, and would refuse the items in them.
 */
export async function promoteFirstLists(): Promise<void> {
  await submitWriter(async () => {
    const db = getDb();
    for (const row of await readSeededLists(db)) if (row.isUsers) await promoteList(db, row);
  });
}

async function clearSeeds(): Promise<void> {
  const db = getDb();
  const rows = await readSeededLists(db);
  const promoted = rows.filter(({ isUsers }) => isUsers);
  const removed = rows.filter(({ isUsers }) => !isUsers);

  const tag = '[DatabaseUtils][deleteSeededDefaults]';
  if (promoted.length) console.info(`${tag} promoting`, promoted.length, 'seeded list(s) with refs');
  for (const row of promoted) await promoteList(db, row);
  await deleteLists(
    db,
    removed.map(({ id }) => id),
  );
  console.info(`${tag} promoted`, promoted.length, 'deleted', removed.length);
}

export async function unusedSeededLists(): Promise<string[]> {
  return (await readSeededLists(getDb())).filter(({ isUsers }) => !isUsers).map(({ id }) => id);
}

/**
 * Call after signing in to an account that was already in use, once its lists have been pulled. Sends the phone's
 * default lists that the user has filled or changed, and deletes the others. The default presets stay, since the
 * account may lack some.
 */
export async function deleteSeededDefaults(): Promise<void> {
  await submitWriter(clearSeeds);
}

const IS_SEEDED = SEEDED_SCHEDULE_OPTIONS.map(() => '(text = ? AND type = ? AND offset IS ? AND time IS ?)').join(
  ' OR ',
);

async function restorePresets(db: SqlConnection): Promise<boolean> {
  const values = SEEDED_SCHEDULE_OPTIONS.flatMap(({ text, type, offset, time }) => [text, type, offset, time]);
  if ((await db.run(`SELECT 1 FROM schedule_options WHERE ${IS_SEEDED} LIMIT 1`, values)).rows.length) return false;
  await db.runBatch(scheduleOptionSeeds());
  return true;
}

async function nameListsInUsersLanguage(db: SqlConnection): Promise<boolean> {
  let named = 0;
  for (const { list, translationKey } of SEEDED_LISTS) {
    const result = await db.run(
      'UPDATE lists SET translationKey = ? WHERE list = ? AND translationKey IS NULL AND ownerId IS NULL',
      [translationKey, list],
    );
    named += result.rowsAffected;
  }
  return named > 0;
}

/**
 * Call after the first sync with an account, whose data may have replaced this phone's. Adds the default presets if
 * there are none, and lets default lists show their names in the user's language. True when a row was written.
 */
export async function restoreSeeds(): Promise<boolean> {
  const restored = await submitWriter(async () => {
    const db = getDb();
    const changes = [await restorePresets(db), await nameListsInUsersLanguage(db)];
    return changes.includes(true);
  });
  return restored ?? false;
}
