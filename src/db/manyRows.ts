import type { SqlStatement, SqlValue } from '../platform/sqlite';
import type { Columns } from './fullRow';

/**
 * Gives each row its own values, all in one statement: a statement a row takes seconds where a list holds thousands. Every
 * entry names the same columns.
 */
export function manyRowsUpdate(table: string, rows: ReadonlyArray<Columns & { id: string }>): SqlStatement {
  const columns = Object.keys(rows[0]).filter((column) => column !== 'id');
  const values = columns.map((column) => `${column} = given.value ->> '${column}'`);
  return [
    `UPDATE ${table} SET ${values.join(', ')} FROM json_each(?) AS given WHERE ${table}.id = given.value ->> 'id'`,
    [JSON.stringify(rows) satisfies SqlValue],
  ];
}

export const listChange = ({
  id,
  listId,
  updatedDate,
}: {
  id: string;
  listId?: string | null;
  updatedDate: string;
}) => ({
  id,
  listId: listId ?? null,
  updatedDate,
});
