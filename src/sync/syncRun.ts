import { getPreloadCursorSnapshot } from '../db/preload';
import { getSyncMeta } from '../db/syncMeta';
import { noteForeignWrites } from '../db/touchedRows';

export type SyncMode = 'push' | 'pull' | 'both';

/** What listeners hear after a completed sync. */
export interface SyncSummary {
  mode: SyncMode;
  pulledChanges: number;
  pushConflicts: number;
  pushRejected: number;
  /** The sync has also repaired local rows, for instance merged duplicate lists. */
  healsRan: boolean;
  fullRepull: boolean;
  /** Something other than the engine had moved the stored cursor, such as a widget's own pull. */
  externalCursorAdvance: boolean;
  /** The sync before this one failed after it had changed local data, which the store has yet to load. */
  afterFailedSync: boolean;
}

/** One run's counters and marks, shared by its push and its pull. */
export interface SyncRun {
  clientId: string | undefined;
  /** The run's pull is a full one, which brings everything again. */
  full: boolean;
  pushed: { eventCount: number; accepted: number; conflict: number; rejected: number; applyFailed: number };
  pulled: number;
  healsRan: boolean;
  externalCursorAdvance: boolean;
  /** Rows may differ from the service's, so everything is pulled again after the run. */
  needsFullRepull: boolean;
}

export function newRun(full: boolean): SyncRun {
  return {
    clientId: undefined,
    full,
    pushed: { eventCount: 0, accepted: 0, conflict: 0, rejected: 0, applyFailed: 0 },
    pulled: 0,
    healsRan: false,
    externalCursorAdvance: false,
    needsFullRepull: false,
  };
}

/** Thrown when a sign-out has given the device a new id during a request, whose answer belongs to the old user. */
export class SyncClientChanged extends Error {
  override name = 'SyncClientChanged';
  constructor() {
    super('sync_meta.clientId changed while the sync was out');
  }
}

/** Call this first in a transaction that stores an answer of the service. Throws if an earlier user asked for it. */
export async function assertSameClient(clientId: string | undefined): Promise<void> {
  if (!clientId || (await getSyncMeta())?.clientId !== clientId) throw new SyncClientChanged();
}

// The last cursor that the engine stored or saw. Only a writer outside the engine, such as a widget's own pull, makes
// the stored one differ from it.
let knownCursor: string | null | undefined;

export function noteKnownCursor(cursor: string | null): void {
  knownCursor = cursor;
}

export function checkExternalCursorAdvance(run: SyncRun, stored: string | null): void {
  if (knownCursor === undefined) {
    const preloaded = getPreloadCursorSnapshot();
    knownCursor = preloaded === undefined ? stored : preloaded;
  }
  if (stored !== knownCursor) {
    console.info('[SyncEngine] cursor advanced outside the app (widget pull):', knownCursor, '→', stored);
    run.externalCursorAdvance = true;
    noteForeignWrites();
  }
  knownCursor = stored;
}
