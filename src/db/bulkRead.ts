import type { SqlResult, SqlRow, SqlValue } from '../platform/sqlite';
import { getDb } from './connection';

// Through the binding a row costs about ten times what it costs out of one JSON text, so whole tables are read as that.

interface Rows<Row> {
  rows: Row[];
}

const statementFor = (columns: readonly string[], source: string) =>
  `SELECT json_group_array(json_array(${columns.join(', ')})) AS json FROM ${source}`;

function unpack<Row>(columns: readonly string[], result: SqlResult): Rows<Row> {
  // A copy of an object that has every column keeps its shape while it is filled; one grown column by column is slow.
  const blank = JSON.parse(`{${columns.map((column) => `"${column}":null`).join()}}`);
  const rows: SqlValue[][] = JSON.parse(result.rows[0].json);
  return {
    rows: rows.map((values) => {
      const row = { ...blank };
      for (let index = 0; index < columns.length; index++) row[columns[index]] = values[index];
      return row;
    }),
  };
}

/**
 * Every day that a table names, rising; null, for rows that name none, comes last in any case. From one day to the next
 * by the index: a DISTINCT would step through all rows.
 */
export async function readDays(table: string): Promise<Array<string | null>> {
  const { rows } = await getDb().run(
    `WITH RECURSIVE days (day) AS (
       SELECT MIN(dateString) FROM ${table}
       UNION ALL SELECT (SELECT MIN(dateString) FROM ${table} WHERE dateString > day) FROM days WHERE day IS NOT NULL)
     SELECT json_group_array(day) AS json FROM days`,
  );
  return JSON.parse(rows[0].json);
}

/** Reads many rows at once. `source` is what follows FROM, with its conditions; the rows come in the order it gives. */
export async function readRows<Row = SqlRow>(
  columns: readonly string[],
  source: string,
  params?: SqlValue[],
): Promise<Rows<Row>> {
  return unpack(columns, await getDb().run(statementFor(columns, source), params));
}

export function readRowsSync<Row = SqlRow>(columns: readonly string[], source: string, params?: SqlValue[]): Rows<Row> {
  return unpack(columns, getDb().runSync(statementFor(columns, source), params));
}
