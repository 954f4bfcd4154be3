import { vi } from 'vitest';
import { getDbConfig, shareConnection } from '../src/db/connection';
import { type Columns, fullRowInsert } from '../src/db/fullRow';
import { createTables } from '../src/db/schema';
import { provideDevice } from '../src/platform/device';
import type { SqlConnection, SqlRow } from '../src/platform/sqlite';
import { nodeSqlite } from './nodeSqlite';

export interface TestDatabase extends SqlConnection {
  insert(table: string, columns: Columns): Promise<void>;
  rows(sql: string): Promise<SqlRow[]>;
  row(table: string, id: string | number): Promise<SqlRow>;
}

/** A new database with the real schema and its seeds, shared as in the app. For tests that need no store. */
export async function openTestDatabase(): Promise<TestDatabase> {
  // Every opening is told on the console.
  vi.spyOn(console, 'info').mockImplementation(() => {});
  const sqlite = nodeSqlite();
  provideDevice({ sqlite } as any);
  const connection = sqlite.open(getDbConfig());
  await createTables(connection);
  shareConnection(connection);
  const rows = async (sql: string) => (await connection.run(sql)).rows.map((row) => ({ ...row }));
  return {
    ...connection,
    // The files live in the memory of the process.
    close: () => {
      connection.close();
      sqlite.dispose();
    },
    insert: async (table, columns) => {
      await connection.run(...fullRowInsert(table, columns));
    },
    rows,
    row: async (table, id) => {
      const result = await connection.run(`SELECT * FROM ${table} WHERE id = ?`, [id]);
      return { ...result.rows[0] };
    },
  };
}
