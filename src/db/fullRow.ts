import type { SqlStatement, SqlValue } from '../platform/sqlite';
import type { Note, Task } from './records';

/** Values by column name. The names become part of SQL statements, so they must never come from outside. */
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
 * Writes a whole record and restores its row if it was deleted. After a pull, the stored row can be newer than the
 * record. So a column with a timestamp of its own (named in `stampOf`) keeps the later value, unless this very edit has
 * set the column. With `isUndo` the record is the one that the user had deleted: the row then keeps its stored day and
 * all columns without a timestamp.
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
      // The phone that last edited or deleted the row may have a clock that is ahead: this write must not look earlier
      // than that.
      assignments.push("updatedDate = MAX(?, COALESCE(updatedDate, ''), COALESCE(deletedAt, ''))");
      params.push(value);
      continue;
    }
    const clock = stampOf[column];
    if (isUndo && (!clock || clock === 'dateStringUpdatedAt')) continue;
    // A field without a timestamp was never changed on its own, so it loses against any stored timestamp.
    const stamp = clock ? (columns[clock] ?? '') : columns.updatedDate;
    const isNewest = stamp === columns.updatedDate;
    assignments.push(`${column} = ${isNewest ? '?' : `CASE WHEN ${clock} > ? THEN ${column} ELSE ? END`}`);
    params.push(...(isNewest ? [value] : [stamp, value]));
  }
  return [`UPDATE ${table} SET ${[...assignments, 'deletedAt = NULL'].join(', ')} WHERE id = ?`, [...params, id]];
}

/**
 * Condition for writes that must skip a row that a pull has deleted while the screen still showed it. Otherwise a new
 * pin, for example, would later win against the version with which somebody else restores the row.
 */
export const IS_GIVEN_ROW = 'id = ? AND deletedAt IS NULL';

/**
 * Keeps a finished item on the day on which the user saw it, even if a pull has just reset the row to the earlier day
 * from which it had been carried over.
 */
export const ON_SHOWN_DAY = 'dateString = COALESCE(MAX(dateString, ?), dateString)';

/**
 * Only the columns that differ from `before`: in all others the stored row may be newer than what the screen showed.
 */
export const changedColumns = (columns: Columns, before: Columns): Columns =>
  Object.fromEntries(Object.entries(columns).filter(([name, value]) => value !== before[name]));
