import type { SqlStatement, SqlValue } from '../platform/sqlite';
import type { Note, Task } from './records';

/** Values by column name. The names become part of SQL statements, so they must never come from untrusted data. */
export type Columns<Name extends string = string> = Record<Name, SqlValue>;

export type PinnedRow = Pick<Task | Note, 'id' | 'pinned' | 'pinnedUpdatedAt' | 'sortKey' | 'sortKeyUpdatedAt'>;

/** Pinning also moves the row, so its sort key is written along with the pin. */
export const pinColumns = ({ pinned, pinnedUpdatedAt, sortKey, sortKeyUpdatedAt }: PinnedRow) => ({
  pinned: pinned ? 1 : 0,
  pinnedUpdatedAt: pinnedUpdatedAt ?? null,
  sortKey: sortKey ?? null,
  sortKeyUpdatedAt: sortKeyUpdatedAt ?? null,
});

export function fullRowInsert(table: string, columns: Columns): SqlStatement {
  const names = Object.keys(columns);
  return [
    `INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
    Object.values(columns),
  ];
}

export function rowUpdate(table: string, id: string, columns: Columns): SqlStatement {
  const assignments = Object.keys(columns).map((column) => `${column} = ?`);
  return [`UPDATE ${table} SET ${assignments.join(', ')} WHERE id = ?`, [...Object.values(columns), id]];
}

/**
 * Writes a whole record and restores its row if it was deleted. `stampOf` names the timestamp of each column that has
 * its own. Such a column keeps a newer value from a pull, unless this edit has changed the column. Set `isUndo` to undo
 * a delete: the day and all columns without a timestamp of their own then keep their stored values.
 */
export function fullRowUpdate(
  table: string,
  id: string,
  columns: Columns,
  stampOf: Record<string, string>,
  isUndo = false,
): SqlStatement {
  const assignments: string[] = [];
  const params: SqlValue[] = [];
  for (const [column, value] of Object.entries(columns)) {
    if (column === 'updatedDate') {
      // The new `updatedDate` must not be earlier than the row's last edit or delete, even if that came from a phone
      // whose clock is ahead.
      assignments.push("updatedDate = MAX(?, COALESCE(updatedDate, ''), COALESCE(deletedAt, ''))");
      params.push(value);
      continue;
    }
    const clock = stampOf[column];
    if (isUndo && (!clock || clock === 'dateStringUpdatedAt')) continue;
    // If the record has no timestamp for this field, a stored value that has one counts as newer and stays.
    const stamp = clock ? (columns[clock] ?? '') : columns.updatedDate;
    const isNewest = stamp === columns.updatedDate;
    assignments.push(`${column} = ${isNewest ? '?' : `CASE WHEN ${clock} > ? THEN ${column} ELSE ? END`}`);
    params.push(...(isNewest ? [value] : [stamp, value]));
  }
  return [`UPDATE ${table} SET ${[...assignments, 'deletedAt = NULL'].join(', ')} WHERE id = ?`, [...params, id]];
}

/**
 * Condition that skips a deleted row. A pull can delete a row that the screen still shows, and another device may later
 * restore it. A value written in between could then win against the restored version.
 */
export const IS_GIVEN_ROW = 'id = ? AND deletedAt IS NULL';

/**
 * Keeps a finished item on the day on which the user saw it. A pull may have just moved the stored row back to the
 * earlier day from which it was carried over.
 */
export const ON_SHOWN_DAY = 'dateString = COALESCE(MAX(dateString, ?), dateString)';

/**
 * The columns that an edit has changed since `before`. The others must not be written, since the stored row may have
 * newer values than the screen showed.
 */
export const changedColumns = (columns: Columns, before: Columns): Columns =>
  Object.fromEntries(Object.entries(columns).filter(([name, value]) => value !== before[name]));
