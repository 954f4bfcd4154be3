export interface SyncStatus {
  state: 'idle' | 'syncing' | 'error';
  /** Epoch milliseconds of the last time the state became idle. */
  lastSyncedAt: number | null;
}

let status: SyncStatus = { state: 'idle', lastSyncedAt: null };
const listeners = new Set<() => void>();

export function getSyncStatus(): SyncStatus {
  return status;
}

export function setSyncState(state: SyncStatus['state']): void {
  if (state === status.state) return;
  status = { state, lastSyncedAt: state === 'idle' ? Date.now() : status.lastSyncedAt };
  for (const listener of [...listeners]) {
    try {
      listener();
    } catch (error) {
      console.warn('[syncStatus] listener threw', error);
    }
  }
}

export function subscribeSyncStatus(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
