import type { SqlStatement, SqlValue } from '../platform/sqlite';
import type { Columns } from './fullRow';

/**
 * Updates many rows in one statement: one statement per row would take seconds for a list of thousands. All entries
 * must have the same columns. Values that are equal in all rows, which most are, are bound only once.
 */
export function manyRowsUpdate(table: string, rows: ReadonlyArray<Columns & { id: string }>): SqlStatement {
  const [first] = rows;
  const columns = Object.keys(first).filter((column) => column !== 'id');
  const shared = columns.filter((column) => rows.every((row) => row[column] === first[column]));
  const own = ['id', ...columns.filter((column) => !shared.includes(column))];
  const values = [
    ...shared.map((column) => `${column} = ?`),
    ...own.slice(1).map((column) => `${column} = given.value ->> ${own.indexOf(column)}`),
  ];
  // A row that a pull has deleted meanwhile is skipped, unless the update itself sets `deletedAt`.
  const whichRows = columns.includes('deletedAt') ? '' : ` AND ${table}.deletedAt IS NULL`;
  return [
    `UPDATE ${table} SET ${values.join(', ')} FROM json_each(?) AS given
     WHERE ${table}.id = given.value ->> 0${whichRows}`,
    [
      ...shared.map((column) => first[column]),
      JSON.stringify(rows.map((row) => own.map((column) => row[column]))) satisfies SqlValue,
    ],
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
