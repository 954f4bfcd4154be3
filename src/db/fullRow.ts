import type { SqlStatement, SqlValue } from '../platform/sqlite';
import type { Note, Task } from './records';

/** Values by column; the column names are always the writer's own. */
export type Columns<Name extends string = string> = Record<Name, SqlValue>;

export type PinnedRow = Pick<Task | Note, 'id' | 'pinned' | 'pinnedUpdatedAt' | 'sortKey' | 'sortKeyUpdatedAt'>;

/** A pin takes its row to another place. */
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
 * Writes a record as the store holds it, and brings it back when it was deleted. The stored row may be newer where the
 * store has yet to follow a pull: columns with a clock of their own, which `stampOf` names, keep the later value. What this
 * very edit has set is the latest, in spite of clock skew. With `isUndo` the record is as the user deleted it: its day and
 * all that has no stamp stay as the row has them.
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
      // Whoever wrote in it or deleted it may have a clock that is ahead. What is done to the row here is no earlier.
      assignments.push("updatedDate = MAX(?, COALESCE(updatedDate, ''), COALESCE(deletedAt, ''))");
      params.push(value);
      continue;
    }
    const clock = stampOf[column];
    if (isUndo && (!clock || clock === 'dateStringUpdatedAt')) continue;
    // What was never changed apart is older than any stamp.
    const stamp = clock ? (columns[clock] ?? '') : columns.updatedDate;
    const isNewest = stamp === columns.updatedDate;
    assignments.push(`${column} = ${isNewest ? '?' : `CASE WHEN ${clock} > ? THEN ${column} ELSE ? END`}`);
    params.push(...(isNewest ? [value] : [stamp, value]));
  }
  return [`UPDATE ${table} SET ${[...assignments, 'deletedAt = NULL'].join(', ')} WHERE id = ?`, [...params, id]];
}

/**
 * A pull may have deleted a row that the store still shows. Only new words, another day or list bring it back; any other
 * stamp set now would win against the version with which somebody else does.
 */
export const IS_GIVEN_ROW = 'id = ? AND deletedAt IS NULL';

/**
 * For what is finished: it stays on the day on which the user saw it, even if a pull has just brought the row back to the
 * one from which it had moved on to today.
 */
export const ON_SHOWN_DAY = 'dateString = COALESCE(MAX(dateString, ?), dateString)';

/** What a change made of the record that the store held before: the stored row may be newer in all else. */
export const changedColumns = (columns: Columns, before: Columns): Columns =>
  Object.fromEntries(Object.entries(columns).filter(([name, value]) => value !== before[name]));
