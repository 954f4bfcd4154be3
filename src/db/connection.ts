import { device } from '../platform/device';
import type { SqlConnection } from '../platform/sqlite';

const DB_CONFIG = { name: 'tolvoMain.sqlite' };

let shared: SqlConnection | null = null;

export function getDbConfig(): { name: string } {
  return DB_CONFIG;
}

/** The one connection that the whole process shares, opened on first use. */
export function getDb(): SqlConnection {
  shared ??= device().sqlite.open(DB_CONFIG);
  return shared;
}

/**
 * Makes this the connection that `getDb` returns. Called at the start, once another connection has created or migrated
 * the file.
 */
export function shareConnection(connection: SqlConnection): void {
  shared = connection;
}
