import type { SqlConnection, SqlStatement } from '../platform/sqlite';
import { getDb } from './connection';
import { withWipeTransaction } from './queue';
import { TABLE_NAMES } from './schema';
import { installationSeeds, listSeeds, RESEEDED_LIST_COLORS, scheduleOptionSeeds } from './seeds';

export interface WipeOptions {
  /** Whether the default lists and presets are written again; true unless told otherwise. */
  reseedDefaults?: boolean;
}

/** Each statement waits for the one before it, so the first failure ends the wipe. */
async function executeInOrder(connection: SqlConnection, statements: readonly SqlStatement[]): Promise<void> {
  for (const statement of statements) await connection.run(...statement);
}

async function wipeLocalRows(reseedDefaults: boolean): Promise<void> {
  const db = getDb();
  for (const table of TABLE_NAMES) {
    // The file keeps its version.
    if (table !== 'meta') await db.run(`DELETE FROM ${table}`);
  }
  await executeInOrder(db, installationSeeds({ hasCompletedOnboarding: true }));
  if (!reseedDefaults) return;
  await executeInOrder(db, listSeeds(RESEEDED_LIST_COLORS));
  await executeInOrder(db, scheduleOptionSeeds());
}

/**
 * Empties the database for the next user, all or nothing. From then on the writes of the store's old state are dropped,
 * until the caller has reloaded the store and called `acceptWrites`.
 */
export async function clearLocalDataOnLogout({ reseedDefaults = true }: WipeOptions = {}): Promise<void> {
  await withWipeTransaction(() => wipeLocalRows(reseedDefaults));
  console.info('[DatabaseUtils][clearLocalDataOnLogout] done');
}
