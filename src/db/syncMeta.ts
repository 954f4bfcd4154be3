import { getDb } from './connection';
import { getFeedMeta } from './feedStore';
import type { SyncMeta } from './records';

// The sync engine calls these inside its transactions, so they go to the connection directly.

export async function getSyncMeta(): Promise<SyncMeta | null> {
  const { rows } = await getDb().run(
    'SELECT clientId, lastSyncedCursor, initialUploadCompleted FROM sync_meta WHERE id = 1',
  );
  if (!rows.length) return null;
  const { clientId, lastSyncedCursor, initialUploadCompleted } = rows[0];
  return { clientId, lastSyncedCursor, initialUploadCompleted: initialUploadCompleted === 1 };
}

/** Whether an account's data is here, or has been since the last sign-out. */
export async function holdsAccountData(): Promise<boolean> {
  const meta = await getSyncMeta();
  return !!meta && (meta.initialUploadCompleted || meta.lastSyncedCursor !== null);
}

/** Null lets the next pull start from the beginning. */
export async function setLastSyncedCursor(cursor: string | null): Promise<void> {
  await getDb().run('UPDATE sync_meta SET lastSyncedCursor = ? WHERE id = 1', [cursor]);
}

async function setFlag(key: string, isSet: boolean): Promise<void> {
  await getDb().run('INSERT OR REPLACE INTO feed_meta (key, value) VALUES (?, ?)', [key, isSet ? '1' : null]);
}

const FULL_PULL_DUE = 'fullPullDue';

/**
 * Set from the request for a full pull until it is complete. Only a complete one tells which rows are gone, so an
 * interrupted one starts over, even after a restart.
 */
export async function setFullPullDue(isDue: boolean): Promise<void> {
  await setFlag(FULL_PULL_DUE, isDue);
}

export async function isFullPullDue(): Promise<boolean> {
  return (await getFeedMeta(FULL_PULL_DUE)) !== null;
}

const PULL_OPEN = 'pullOpen';

/** Records whether the service has more pages after the one that was pulled last. */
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

/** Records that the service has refused the first upload. Until the next attempt, syncs run without it. */
export function noteFirstUploadRefused(isRefused: boolean): void {
  isFirstUploadRefused = isRefused;
}

/** Whether data from before the sign-in must still be uploaded. Until then nothing else may be synced. */
export async function isFirstUploadDue(): Promise<boolean> {
  return !isFirstUploadRefused && (await getSyncMeta())?.initialUploadCompleted === false;
}
