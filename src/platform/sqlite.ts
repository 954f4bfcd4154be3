export type SqlValue = string | number | null;
// Rows are read by column name; each reader knows the types of the columns that it asked for.
export type SqlRow = Record<string, any>;

export interface SqlResult<Row = SqlRow> {
  rows: Row[];
  rowsAffected: number;
}

export type SqlStatement = [sql: string, params?: SqlValue[]];

/** One open database. Statements run in the order in which they are submitted, whether or not anybody awaits them. */
export interface SqlConnection {
  /** The full path of the open file. */
  path(): string;
  run<Row = SqlRow>(sql: string, params?: SqlValue[]): Promise<SqlResult<Row>>;
  runSync<Row = SqlRow>(sql: string, params?: SqlValue[]): SqlResult<Row>;
  /** Runs the statements in order. Opens no transaction of its own, since one may be open already. */
  runBatch(statements: SqlStatement[]): Promise<void>;
  close(): void;
}

export interface SqliteBinding {
  /** Synchronous, as the whole database file is in memory before the app starts. */
  open(options: { name: string }): SqlConnection;
}
