import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { SqlConnection, SqlResult, SqlRow, SqlStatement, SqlValue } from '../src/platform/sqlite';

/** A connection over the WebAssembly build of SQLite. Everything runs synchronously, so order is submission order. */
export function connect(sqlite3: Sqlite3Static, db: Database, path: string): SqlConnection {
  const runSync = <Row = SqlRow>(sql: string, params: SqlValue[] = []): SqlResult<Row> => {
    const rows: Row[] = [];
    db.exec({ sql, bind: params.length ? params : undefined, rowMode: 'object', resultRows: rows as never[] });
    return { rows, rowsAffected: sqlite3.capi.sqlite3_changes(db) };
  };
  return {
    path: () => path,
    runSync,
    run: async (sql, params) => runSync(sql, params),
    runBatch: async (statements: SqlStatement[]) => {
      for (const [sql, params] of statements) runSync(sql, params);
    },
    close: () => db.close(),
  };
}
