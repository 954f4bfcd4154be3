import { device } from '../platform/device';
import type { SqlConnection } from '../platform/sqlite';
import { getDb, getDbConfig, shareConnection } from './connection';
import { mendDays } from './dayRepairs';
import { tryRunMigrations } from './migrations';
import { inTransaction } from './queue';
import { scrubNonUuidFkRefs } from './referenceRepairs';
import { addMissingColumns, createTable, createTables, ensureIndexes, SCHEMA_VERSION, TABLE_NAMES } from './schema';

async function dropTables(connection: SqlConnection): Promise<void> {
  for (const table of TABLE_NAMES) await connection.run(`DROP TABLE IF EXISTS ${table}`);
}

async function bringToCurrentVersion(connection: SqlConnection): Promise<void> {
  const log = (text: string, ...details: unknown[]) =>
    console.info(`[DatabaseUtils][initializeDatabase] ${text}`, ...details);
  await createTable(connection, 'meta');
  const found = await connection.run<{ version: number }>('SELECT version FROM meta');
  if (!found.rows.length) {
    log('no rows in meta table', found);
    log(`inserting version ${SCHEMA_VERSION}`);
    // The file has no version number: an earlier build was killed while it created the tables. They hold nothing but
    // default rows, so all are created anew.
    await dropTables(connection);
    await createTables(connection);
    return;
  }
  const { version } = found.rows[0];
  if (version === SCHEMA_VERSION) {
    log('db is running current version schema', version);
  } else if (await tryRunMigrations(connection, version, SCHEMA_VERSION)) {
    log(`migrated DB from v${version} to v${SCHEMA_VERSION}`);
  } else {
    log(`no migration path from v${version} to v${SCHEMA_VERSION}, wiping and recreating`);
    await dropTables(connection);
    await createTables(connection);
  }
}

const ATTACHMENT_COLUMNS_ADDED_LATER = [
  'originThumbName',
  'remoteThumbName',
  'uploadAttempts',
  'uploadError',
  'hasRemoteThumbnail',
  'downloadUrlCachedAt',
  'originalName',
  'durationMs',
];

/**
 * Adds attachment columns that some builds of the current schema version lacked. A failure is only logged, and the next
 * start tries again.
 */
async function ensureAttachmentsPhase3Columns(): Promise<void> {
  const tag = '[DatabaseUtils][ensureAttachmentsPhase3Columns]';
  try {
    await addMissingColumns(getDb(), 'attachments', ATTACHMENT_COLUMNS_ADDED_LATER, (name) =>
      console.info(`${tag} adding missing column ${name}`),
    );
  } catch (error) {
    console.warn(`${tag} failed`, error);
  }
}

/**
 * Creates or migrates the file and opens the shared connection. Until this has resolved, nothing may use the database.
 */
export async function initializeDatabase(): Promise<void> {
  const connection = device().sqlite.open(getDbConfig());
  try {
    console.info(`[DB] database path: ${connection.path()}`);
    // One transaction, so that the file stays as it was if the app is closed in the middle.
    await inTransaction(connection, () => bringToCurrentVersion(connection));
  } finally {
    connection.close();
  }
  const shared = device().sqlite.open(getDbConfig());
  shareConnection(shared);
  await ensureIndexes(shared);
  await mendDays();
  await scrubNonUuidFkRefs();
  await ensureAttachmentsPhase3Columns();
}
