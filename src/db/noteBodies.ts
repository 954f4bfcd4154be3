import type { MergeBodies, StoredBody } from '../notes/storedState';
import { notesSeam } from '../seams/notes';
import { getDb } from './connection';
import type { RemotePayload } from './mergeRules';
import type { SyncChange } from './records';

// Where a note's stored document meets the service's.

let merge: MergeBodies | null = null;

async function holdsOtherDocument({ entityId, payload }: SyncChange): Promise<boolean> {
  const { rows } = await getDb().run('SELECT bodyCrdt FROM notes WHERE id = ?', [entityId]);
  return rows.length > 0 && rows[0].bodyCrdt !== payload!.bodyCrdt;
}

/**
 * To be awaited before the transaction that merges these changes: what merges documents is loaded with the first ones that
 * differ. When it cannot be, the sync fails and nothing is lost.
 */
export async function readyForNotes(changes: readonly SyncChange[]): Promise<void> {
  for (const change of changes)
    if (!merge && change.entityType === 'note' && change.payload?.bodyCrdt && (await holdsOtherDocument(change)))
      merge = await notesSeam.call.loadMerge();
}

const bodyIn = ({ body, bodyCrdt }: RemotePayload): StoredBody | null =>
  typeof bodyCrdt === 'string' && bodyCrdt ? { body: typeof body === 'string' ? body : '', bodyCrdt } : null;

/**
 * What both sides wrote. It is the service's version, letter for letter, when nothing was added here. Null when only one
 * side has a document, both have the same, or they have no common past.
 */
export function mergedBody(local: RemotePayload | null, remote: RemotePayload): StoredBody | null {
  const [mine, theirs] = [bodyIn(local ?? {}), bodyIn(remote)];
  return mine && theirs && mine.bodyCrdt !== theirs.bodyCrdt ? (merge?.(mine, theirs) ?? null) : null;
}
