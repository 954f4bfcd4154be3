import type { MergeBodies, StoredBody } from '../notes/storedState';
import { notesSeam } from '../seams/notes';
import { getDb } from './connection';
import { changeEntry, updatePayload, writeChanged } from './loggedUpdate';
import type { RemotePayload } from './mergeRules';
import { noteColumns } from './noteRows';
import { submitWriter } from './queue';
import type { Note, SyncChange } from './records';
import { LONG_AGO, stampAfter } from './values';

// Merges a note's stored document with another version: the service's, or the one that the editor saves.

let merge: MergeBodies | null = null;

/**
 * Loads the code that merges documents if one of the changes brings a note's document that differs from the stored one.
 * Await this before the transaction that merges the changes. If loading fails, the sync fails and nothing is lost.
 */
export async function readyForNotes(changes: readonly SyncChange[]): Promise<void> {
  const arriving = new Map<string, unknown>();
  for (const { entityType, entityId, payload } of changes)
    if (entityType === 'note' && payload?.bodyCrdt) arriving.set(entityId, payload.bodyCrdt);
  if (merge || !arriving.size) return;
  const { rows } = await getDb().run('SELECT id, bodyCrdt FROM notes WHERE id IN (SELECT value FROM json_each(?))', [
    JSON.stringify([...arriving.keys()]),
  ]);
  if (rows.some(({ id, bodyCrdt }) => bodyCrdt !== arriving.get(id))) merge = await notesSeam.call.loadMerge();
}

const bodyIn = ({ body, bodyCrdt }: RemotePayload): StoredBody | null =>
  typeof bodyCrdt === 'string' && bodyCrdt ? { body: typeof body === 'string' ? body : '', bodyCrdt } : null;

/**
 * Merges both versions of a note's text. The result is exactly the service's version if this phone has added nothing to
 * it. Null when only one side has a document, both have the same, or they have no common history.
 */
export function mergedBody(local: RemotePayload | null, remote: RemotePayload): StoredBody | null {
  const [mine, theirs] = [bodyIn(local ?? {}), bodyIn(remote)];
  return mine && theirs && mine.bodyCrdt !== theirs.bodyCrdt ? (merge?.(mine, theirs) ?? null) : null;
}

/** Merges a note's text with a stored one. The note is returned as it is if the merging code cannot be loaded. */
export async function withStoredWords(note: RemotePayload, stored: RemotePayload): Promise<RemotePayload> {
  merge ??= await notesSeam.call.loadMerge().catch(() => null);
  return mergedBody(note, stored) ?? note;
}

/**
 * Merges the edit with the stored text, then stores and logs the result. The caller logs only the edit itself, so the
 * merged text needs a log entry of its own.
 */
async function saveOver(note: Note, before: Note): Promise<void> {
  const db = getDb();
  const { rows } = await db.run('SELECT * FROM notes WHERE id = ?', [note.id]);
  if (!rows.length) return;
  const [stored] = rows;
  if (stored.deletedAt) return writeChanged('note', note, noteColumns(note), noteColumns(before));
  const { body, bodyCrdt } = await withStoredWords(note, stored);
  const stamp = stampAfter(stored.updatedDate, note.updatedDate);
  const saved = { body, bodyCrdt: bodyCrdt ?? stored.bodyCrdt, bodyCrdtUpdatedAt: stamp, updatedDate: stamp };
  await db.run('UPDATE notes SET body = ?, bodyCrdt = ?, bodyCrdtUpdatedAt = ?, updatedDate = ? WHERE id = ?', [
    ...Object.values(saved),
    note.id,
  ]);
  const payload = updatePayload('note', { ...stored, ...saved }, stored);
  await db.run(...changeEntry('note', note.id, 'update', payload, stamp));
}

/**
 * Saves the text of a note. After a pull, the row can hold words by somebody else that the editor does not show yet.
 * They are merged with the edit, not overwritten.
 */
export async function updateNoteBodyInDatabase(note: Note, before: Note): Promise<void> {
  const { id, body, bodyCrdt = null, bodyCrdtUpdatedAt = null, updatedDate } = note;
  try {
    await submitWriter(async () => {
      const { rowsAffected } = await getDb().run(
        `UPDATE notes SET body = ?, bodyCrdt = ?, bodyCrdtUpdatedAt = ?, updatedDate = ?
         WHERE id = ? AND bodyCrdt IS ? AND deletedAt IS NULL AND updatedDate > ?`,
        [body, bodyCrdt, bodyCrdtUpdatedAt, updatedDate, id, before.bodyCrdt ?? null, LONG_AGO],
      );
      if (!rowsAffected) await saveOver(note, before);
    });
  } catch (error) {
    console.error('[database][updateNoteBodyInDatabase] error', error);
  }
}
