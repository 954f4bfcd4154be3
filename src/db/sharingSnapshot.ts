import type { OwnedShare, SharedWithMeEntry, ShareInvite } from '../sharing/records';
import { getDb } from './connection';
import { submitWrite } from './queue';

/** The sharing state as it was last fetched. Screens show it until the next fetch has finished. */
export interface SharingSnapshot {
  ownedShares: OwnedShare[];
  invites: ShareInvite[];
  sharedWithMe: SharedWithMeEntry[];
  lastFetchedAt?: number;
}

export async function saveSharingSnapshot(snapshot: SharingSnapshot): Promise<void> {
  await submitWrite(
    `INSERT INTO sharing_snapshot (id, payload, fetchedAt) VALUES (1, ?, ?)
     ON CONFLICT (id) DO UPDATE SET payload = excluded.payload, fetchedAt = excluded.fetchedAt`,
    [JSON.stringify(snapshot), snapshot.lastFetchedAt ?? 0],
  );
}

/** The stored snapshot; null when there is none or it cannot be read. */
export async function loadSharingSnapshot(): Promise<unknown> {
  try {
    const { rows } = await getDb().run('SELECT payload FROM sharing_snapshot WHERE id = 1');
    const payload: unknown = rows[0]?.payload;
    return typeof payload === 'string' ? JSON.parse(payload) : null;
  } catch (error) {
    console.warn('[DatabaseUtils][loadSharingSnapshot] ignoring snapshot', error);
    return null;
  }
}

export async function clearSharingSnapshot(): Promise<void> {
  await submitWrite('DELETE FROM sharing_snapshot');
}
