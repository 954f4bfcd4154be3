import { getDb } from './connection';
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

export async function setInitialUploadCompleted(): Promise<void> {
  await getDb().run('UPDATE sync_meta SET initialUploadCompleted = 1 WHERE id = 1');
}

/** Until the account has what was made here before the sign-in, nothing else may go to it or come from it. */
export async function isFirstUploadDue(): Promise<boolean> {
  return (await getSyncMeta())?.initialUploadCompleted === false;
}
