import { UNSHARED_ATTACHMENTS } from './attachmentRows';
import { getDb } from './connection';
import { NOTE_UPLOADS } from './noteUploads';
import type { DayEntity } from './rowChanges';

// Files that exist only on this phone, by the task or note that they are attached to. Everything here runs in the
// caller's transaction.

const OWNERS: Record<DayEntity, string> = {
  task: `SELECT taskId FROM ${UNSHARED_ATTACHMENTS}`,
  note: `SELECT value ->> '$.noteId' FROM ${NOTE_UPLOADS}`,
  bookmark: 'SELECT NULL WHERE FALSE',
};

/** A query for the ids of the rows that have files which exist only on this phone. */
export const ownersOfUnsentFiles = (kind: DayEntity) => OWNERS[kind];

export async function holdsUnsentFiles(kind: DayEntity, id: string): Promise<boolean> {
  return (await getDb().run(`SELECT 1 WHERE ? IN (${OWNERS[kind]})`, [id])).rows.length > 0;
}

/**
 * Moves a row's files that exist only on this phone to another row. Their upload starts anew, even if it was refused
 * before.
 */
export async function moveUnsentFiles(kind: DayEntity, from: string, to: string): Promise<void> {
  if (kind === 'task')
    await getDb().run(
      `UPDATE attachments SET taskId = ?, uploadStatus = NULL, uploadAttempts = 0, uploadError = NULL, remoteUrl = NULL
       WHERE taskId = ? AND id IN (SELECT id FROM ${UNSHARED_ATTACHMENTS})`,
      [to, from],
    );
  if (kind === 'note')
    await getDb().run(
      `UPDATE feed_meta SET value = json_set(json_remove(value, '$.isBegun'), '$.noteId', ?)
       WHERE key IN (SELECT key FROM ${NOTE_UPLOADS}) AND value ->> '$.noteId' = ?`,
      [to, from],
    );
}
