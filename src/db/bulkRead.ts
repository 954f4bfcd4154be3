import type { SqlResult, SqlRow, SqlValue } from '../platform/sqlite';
import { getDb } from './connection';

// Reading a row through the database binding takes about ten times as long as parsing it from a JSON text, so whole
// tables are read as one JSON text.

interface Rows<Row> {
  rows: Row[];
}

const statementFor = (columns: readonly string[], source: string) =>
  `SELECT json_group_array(json_array(${columns.join(', ')})) AS json FROM ${source}`;

function unpack<Row>(columns: readonly string[], result: SqlResult): Rows<Row> {
  // Copies of an object with every column share one hidden class; objects that grow column by column are slow.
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
 * All days on which the table has rows, in ascending order. The last entry is always null and stands for rows without a
 * day. The query jumps from day to day through the index, since a DISTINCT would step through all rows.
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

/** Reads many rows at once. `source` is the SQL after FROM: it holds the conditions and decides the rows' order. */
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
