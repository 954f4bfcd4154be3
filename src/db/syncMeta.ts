import { getDb } from './connection';
import { getFeedMeta } from './feedStore';
import type { SyncMeta } from './records';

// The sync engine calls these functions inside its transactions. So they use the connection directly: waiting for the
// write queue there would be a deadlock.

export async function getSyncMeta(): Promise<SyncMeta | null> {
  const { rows } = await getDb().run(
    'SELECT clientId, lastSyncedCursor, initialUploadCompleted FROM sync_meta WHERE id = 1',
  );
  if (!rows.length) return null;
  const { clientId, lastSyncedCursor, initialUploadCompleted } = rows[0];
  return { clientId, lastSyncedCursor, initialUploadCompleted: initialUploadCompleted === 1 };
}

/** Whether this phone may hold an account's data: true from the first sync after a sign-in until the sign-out. */
export async function holdsAccountData(): Promise<boolean> {
  const meta = await getSyncMeta();
  return !!meta && (meta.initialUploadCompleted || meta.lastSyncedCursor !== null);
}

/** A null cursor makes the next pull start from the beginning. */
export async function setLastSyncedCursor(cursor: string | null): Promise<void> {
  await getDb().run('UPDATE sync_meta SET lastSyncedCursor = ? WHERE id = 1', [cursor]);
}

async function setFlag(key: string, isSet: boolean): Promise<void> {
  await getDb().run('INSERT OR REPLACE INTO feed_meta (key, value) VALUES (?, ?)', [key, isSet ? '1' : null]);
}

const FULL_PULL_DUE = 'fullPullDue';

/**
 * The flag is set when a full pull is requested, and cleared when the pull is complete. An interrupted one starts over,
 * even after a restart, since only a complete pull shows which rows the service no longer has.
 */
export async function setFullPullDue(isDue: boolean): Promise<void> {
  await setFlag(FULL_PULL_DUE, isDue);
}

export async function isFullPullDue(): Promise<boolean> {
  return (await getFeedMeta(FULL_PULL_DUE)) !== null;
}

const PULL_OPEN = 'pullOpen';

/** Records whether the service has more changes to pull than it has sent so far. */
export async function setPullOpen(isOpen: boolean): Promise<void> {
  if (isOpen !== (await isPullOpen())) await setFlag(PULL_OPEN, isOpen);
}

export async function isPullOpen(): Promise<boolean> {
  return (await getFeedMeta(PULL_OPEN)) !== null;
}

export async function setInitialUploadCompleted(): Promise<void> {
  await getDb().run('UPDATE sync_meta SET initialUploadCompleted = 1 WHERE id = 1');
}

let isFirstUploadRefused = false;

/**
 * Records that the service has refused the first upload. Until that upload is tried again, everything else is synced
 * without it.
 */
export function noteFirstUploadRefused(isRefused: boolean): void {
  isFirstUploadRefused = isRefused;
}

/** Whether data from before the sign-in must still be uploaded. If so, nothing else may be synced yet. */
export async function isFirstUploadDue(): Promise<boolean> {
  return !isFirstUploadRefused && (await getSyncMeta())?.initialUploadCompleted === false;
}
