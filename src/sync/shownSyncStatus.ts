import { useSyncExternalStore } from 'react';
import { sessionRenderHeld, whenSessionRenders } from '../store/heldView';
import { getSyncStatus, type SyncStatus, subscribeSyncStatus } from './syncStatus';

// The sync status that screens show. While an edit begins or ends, screens must not re-render, so a new status waits
// until that is over.

let shown: SyncStatus = getSyncStatus();
let deferred = false;
let stopFollowing: (() => void) | null = null;
const listeners = new Set<() => void>();

function show(): void {
  deferred = false;
  shown = getSyncStatus();
  for (const listener of [...listeners]) listener();
}

function follow(): void {
  if (!sessionRenderHeld()) show();
  else if (!deferred) {
    deferred = true;
    whenSessionRenders(show);
  }
}

/** @offered */
export function getShownSyncStatus(): SyncStatus {
  if (!deferred) shown = getSyncStatus();
  return shown;
}

/** @offered */
export function subscribeShownSyncStatus(listener: () => void): () => void {
  listeners.add(listener);
  stopFollowing ??= subscribeSyncStatus(follow);
  return () => {
    listeners.delete(listener);
    if (listeners.size) return;
    stopFollowing?.();
    stopFollowing = null;
    deferred = false;
  };
}

export function useShownSyncStatus(): SyncStatus {
  return useSyncExternalStore(subscribeShownSyncStatus, getShownSyncStatus);
}
