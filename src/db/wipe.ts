import type { SqlConnection, SqlStatement } from '../platform/sqlite';
import { getDb } from './connection';
import { emptiedPhoneMeets } from './firstMeeting';
import { withTolvoLock, withWipeTransaction } from './queue';
import { TABLE_NAMES } from './schema';
import { installationSeeds, listSeeds, RESEEDED_LIST_COLORS, scheduleOptionSeeds } from './seeds';
import { setInitialUploadCompleted } from './syncMeta';

export interface WipeOptions {
  /** Whether the default lists and presets are written again; true by default. */
  reseedDefaults?: boolean;
}

/** Each statement waits for the one before it, so the first failure ends the wipe. */
async function executeInOrder(connection: SqlConnection, statements: readonly SqlStatement[]): Promise<void> {
  for (const statement of statements) await connection.run(...statement);
}

/**
 * Settings that the wipe replaces, since they come from the account or refer to a deleted list. All others stay as the
 * user has chosen them.
 */
const REPLACED_SETTINGS = new Set([
  'id',
  'dailyNotificationUuid',
  'dailyNotificationTime',
  'dailyNotificationEnabled',
  'defaultListIdMobile',
  'updatedAt',
]);

async function keepSettings(wipe: () => Promise<void>): Promise<void> {
  const db = getDb();
  const [settings = {}] = (await db.run('SELECT * FROM settings WHERE id = 1')).rows;
  await wipe();
  const kept = Object.entries(settings).filter(([column]) => !REPLACED_SETTINGS.has(column));
  if (!kept.length) return;
  const columns = kept.map(([column]) => `${column} = ?`);
  await db.run(
    `UPDATE settings SET ${columns.join(', ')} WHERE id = 1`,
    kept.map(([, value]) => value),
  );
}

/**
 * Removes the file's free space, where rows that were deleted before the wipe may still be readable. Rows that the wipe
 * itself deleted have been overwritten, so they stay unreadable even if this fails.
 */
async function clearFreeSpace(): Promise<void> {
  try {
    await withTolvoLock(() => getDb().run('VACUUM'));
  } catch (error) {
    console.warn('[DatabaseUtils] clearing the free space failed', error);
  }
}

async function wipeLocalRows(reseedDefaults: boolean): Promise<void> {
  const db = getDb();
  for (const table of TABLE_NAMES) {
    // The table `meta` stays, since it holds the version of the file's schema.
    if (table !== 'meta') await db.run(`DELETE FROM ${table}`);
  }
  await executeInOrder(db, installationSeeds({ hasCompletedOnboarding: true }));
  if (!reseedDefaults) return;
  await executeInOrder(db, listSeeds(RESEEDED_LIST_COLORS));
  await executeInOrder(db, scheduleOptionSeeds());
}

/**
 * Empties the database after a sign-in, to make room for the account's data. As after any wipe, writes are dropped
 * until the store has been reloaded.
 */
export async function clearLocalDataForAccount(accountId: string): Promise<void> {
  await withWipeTransaction(async () => {
    await keepSettings(() => wipeLocalRows(false));
    // Written in the wipe's own transaction, since the app could be closed right after it. Without these writes, the
    // next start would treat the emptied phone as one that has never synced with the account.
    await setInitialUploadCompleted();
    await getDb().run(...emptiedPhoneMeets(accountId));
  });
  await clearFreeSpace();
}

/**
 * Empties the database for the next user, all or nothing. Later writes from the store's old state are dropped, until
 * the caller has reloaded the store and called `acceptWrites`.
 */
export async function clearLocalDataOnLogout({ reseedDefaults = true }: WipeOptions = {}): Promise<void> {
  await withWipeTransaction(() => wipeLocalRows(reseedDefaults));
  await clearFreeSpace();
  console.info('[DatabaseUtils][clearLocalDataOnLogout] done');
}
