import { getDb } from './connection';
import { getFeedMeta, setFeedMeta } from './feedStore';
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

/** Null lets the next pull start from the beginning. */
export async function setLastSyncedCursor(cursor: string | null): Promise<void> {
  await getDb().run('UPDATE sync_meta SET lastSyncedCursor = ? WHERE id = 1', [cursor]);
}

const FULL_PULL_DUE = 'fullPullDue';

/**
 * Set from the wish for a full pull until it is through. Only a whole one tells which rows are gone, so one that broke off
 * begins anew, also after a restart.
 */
export async function setFullPullDue(isDue: boolean): Promise<void> {
  await setFeedMeta(FULL_PULL_DUE, isDue ? '1' : null);
}

export async function isFullPullDue(): Promise<boolean> {
  return (await getFeedMeta(FULL_PULL_DUE)) !== null;
}

const MORE_TO_PULL = 'moreToPull';

/** Whether a pull has brought a part and broken off; kept with the part itself, in the transaction that stores it. */
export async function setMoreToPull(isMore: boolean): Promise<void> {
  await getDb().run('INSERT OR REPLACE INTO feed_meta (key, value) VALUES (?, ?)', [MORE_TO_PULL, isMore ? '1' : null]);
}

export async function isMoreToPull(): Promise<boolean> {
  return (await getFeedMeta(MORE_TO_PULL)) !== null;
}

export async function setInitialUploadCompleted(): Promise<void> {
  await getDb().run('UPDATE sync_meta SET initialUploadCompleted = 1 WHERE id = 1');
}

/** Until the account has what was made here before the sign-in, nothing else may go to it or come from it. */
export async function isFirstUploadDue(): Promise<boolean> {
  return (await getSyncMeta())?.initialUploadCompleted === false;
}
