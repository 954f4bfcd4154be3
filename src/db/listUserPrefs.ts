import { keyed } from '../lib/keyed';
import type { SqlStatement, SqlValue } from '../platform/sqlite';
import { getDb } from './connection';
import { type FetchedListPrefs, LIST_PREF_FIELDS } from './listPrefRules';
import { isEmptied, submitWrite, withTolvoLock } from './queue';
import type { ListPrefField, ListUserPrefs } from './records';
import { sanitizeListColor } from './values';

// The signed-in user's own values for a list. Each has a dirty flag until the service has accepted the value.

type PrefValue = string | boolean | null | undefined;

const DELETE_EMPTY_ROWS = `DELETE FROM list_user_prefs WHERE ${LIST_PREF_FIELDS.map(
  (field) => `${field} IS NULL AND ${field}Dirty = 0`,
).join(' AND ')}`;

function prefToColumn(field: ListPrefField, value: PrefValue): SqlValue {
  if (value == null) return null;
  return field === 'hiddenFromAll' ? (value ? 1 : 0) : (value as string);
}

function prefFromColumn(field: ListPrefField, stored: SqlValue): string | boolean | null {
  if (stored === null) return null;
  return field === 'hiddenFromAll' ? stored === 1 : (stored as string);
}

const fieldsOf = (prefs: ListUserPrefs) => LIST_PREF_FIELDS.filter((field) => prefs[field] !== undefined);

/** Stores the user's choices and marks them for the next push. Null removes a value, an absent field stays. */
export async function DBSetListUserPrefs(listId: string, prefs: ListUserPrefs): Promise<void> {
  const fields = fieldsOf(prefs);
  if (!fields.length) return;
  await submitWrite(
    `INSERT INTO list_user_prefs (listId, ${fields.map((field) => `${field}, ${field}Dirty`).join(', ')})
     VALUES (?, ${fields.map(() => '?, 1').join(', ')})
     ON CONFLICT (listId) DO UPDATE SET
     ${fields.map((field) => `${field} = excluded.${field}, ${field}Dirty = 1`).join(', ')}`,
    [listId, ...fields.map((field) => prefToColumn(field, prefs[field]))],
  );
}

export interface ListPrefsPatch {
  listId: string;
  patch: ListUserPrefs;
}

export async function getDirtyListUserPrefs(): Promise<ListPrefsPatch[]> {
  const { rows } = await getDb().run(
    `SELECT * FROM list_user_prefs WHERE ${LIST_PREF_FIELDS.map((field) => `${field}Dirty = 1`).join(' OR ')}`,
  );
  return rows.map((row) => ({
    listId: row.listId,
    patch: Object.fromEntries(
      LIST_PREF_FIELDS.filter((field) => row[`${field}Dirty`] === 1).map((field) => [
        field,
        prefFromColumn(field, row[field]),
      ]),
    ),
  }));
}

/**
 * Changes only values that are still the same as in `patch`, which was sent to the service: the user may have chosen
 * others since.
 */
async function settle(listId: string, patch: ListUserPrefs, change: (field: ListPrefField) => string): Promise<void> {
  const statements = fieldsOf(patch).map(
    (field): SqlStatement => [
      `UPDATE list_user_prefs SET ${change(field)} WHERE listId = ? AND ${field}Dirty = 1 AND ${field} IS ?`,
      [listId, prefToColumn(field, patch[field])],
    ],
  );
  await withTolvoLock(() => getDb().runBatch([...statements, [DELETE_EMPTY_ROWS]]));
}

export function markListUserPrefPushed(listId: string, patch: ListUserPrefs): Promise<void> {
  return settle(listId, patch, (field) => `${field}Dirty = 0`);
}

/** Deletes the values in `patch`, which the service has refused, from the user's preferences for the list. */
export function dropListUserPrefFields(listId: string, patch: ListUserPrefs): Promise<void> {
  return settle(listId, patch, (field) => `${field}Dirty = 0, ${field} = NULL`);
}

export async function deleteListUserPref(listId: string): Promise<void> {
  await submitWrite('DELETE FROM list_user_prefs WHERE listId = ?', [listId]);
}

export async function readListUserPrefs(): Promise<Record<string, ListUserPrefs>> {
  const { rows } = await getDb().run('SELECT * FROM list_user_prefs');
  return keyed(
    rows.map((row) => {
      const prefs = Object.fromEntries(LIST_PREF_FIELDS.map((field) => [field, prefFromColumn(field, row[field])]));
      return [row.listId, { ...prefs, color: sanitizeListColor(row.color) }] as const;
    }),
  );
}

/**
 * Replaces the user's stored values by the service's, except for values that were not pushed yet. Returns the
 * preferences for every list.
 */
export async function mergeFetchedListUserPrefs({
  fields,
  prefs,
}: FetchedListPrefs): Promise<Record<string, ListUserPrefs>> {
  const listIds = Object.keys(prefs);
  const statements: SqlStatement[] = listIds.map((listId) => [
    'INSERT INTO list_user_prefs (listId) VALUES (?) ON CONFLICT (listId) DO NOTHING',
    [listId],
  ]);
  for (const field of LIST_PREF_FIELDS.filter((candidate) => fields.includes(candidate))) {
    statements.push([`UPDATE list_user_prefs SET ${field} = NULL WHERE ${field}Dirty = 0`]);
    for (const listId of listIds) {
      const value = prefToColumn(field, prefs[listId][field]);
      if (value !== null)
        statements.push([
          `UPDATE list_user_prefs SET ${field} = ? WHERE listId = ? AND ${field}Dirty = 0`,
          [value, listId],
        ]);
    }
  }
  await withTolvoLock(async () => {
    // If a sign-out that was ahead in the queue has emptied the database, nothing is written.
    if (!isEmptied()) await getDb().runBatch([...statements, [DELETE_EMPTY_ROWS]]);
  });
  return readListUserPrefs();
}
