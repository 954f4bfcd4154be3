import { getDb } from './connection';
import { bringBack } from './loggedUpdate';
import { submitWriter, whenWritesSettled } from './queue';
import type { Attachment } from './records';
import { ATTACHMENT_COLUMNS } from './rowConverters';

// Finds attachments whose task or note is gone. Every query first waits for the user's pending writes: one of them may
// be an undo that brings the owner back.

async function read<Row>(sql: string): Promise<Row[]> {
  await whenWritesSettled();
  return (await getDb().run<Row>(sql)).rows;
}

const COLUMNS = ATTACHMENT_COLUMNS.map((column) => `a.${column}`).join(', ');

export type LeftAttachment = Attachment & {
  taskDeletedAt: string;
  /** Whether the user deleted the task on this phone. If not, somebody else deleted it or stopped sharing it. */
  deletedHere: 0 | 1;
  /** The task's deletion has not been pushed yet, and the service may refuse it. */
  isUnsent: 0 | 1;
};

const ENTRIES = "FROM change_log WHERE entityType = 'task' AND entityId = t.id";
const IS_DELETED_HERE = `(SELECT operation ${ENTRIES} ORDER BY id DESC LIMIT 1) IS 'delete'`;

export function loadAttachmentsOfDeletedTasks(): Promise<LeftAttachment[]> {
  return read(
    `SELECT ${COLUMNS}, t.deletedAt AS taskDeletedAt, ${IS_DELETED_HERE} AS deletedHere,
       EXISTS (SELECT 1 ${ENTRIES} AND synced = 0) AS isUnsent
     FROM attachments a JOIN tasks t ON t.id = a.taskId WHERE a.deletedAt IS NULL AND t.deletedAt IS NOT NULL`,
  );
}

/** Attachments whose task is not stored: those of drafts, including abandoned ones. */
export function loadAttachmentsWithoutTask(): Promise<Attachment[]> {
  return read(`SELECT ${COLUMNS} FROM attachments a WHERE taskId NOT IN (SELECT id FROM tasks)`);
}

/**
 * Restores a task that somebody else deleted while the user was adding a photo to it: like an edit of the text, the new
 * photo brings the task back. False when the task is not deleted, or was deleted on this phone.
 */
export async function bringBackTask(id: string): Promise<boolean> {
  const isBack = await submitWriter(async () => {
    const { rows } = await getDb().run(
      `SELECT 1 FROM tasks t WHERE id = ? AND deletedAt IS NOT NULL AND NOT ${IS_DELETED_HERE}`,
      [id],
    );
    return rows.length > 0 && bringBack('task', id);
  });
  return isBack ?? false;
}

const UUID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi;

/**
 * The ids of all attachments whose files may still be needed: stored attachments, and every id in a note's text or in a
 * key of `feed_meta`, such as that of a pending upload. Deleted notes count, since they can come back.
 */
export async function loadOwnersOfFiles(): Promise<Set<string>> {
  const texts = await read<{ text: string }>(
    `SELECT id AS text FROM attachments WHERE deletedAt IS NULL
     UNION ALL SELECT body FROM notes WHERE body LIKE '%data-attachment-id%'
     UNION ALL SELECT key FROM feed_meta`,
  );
  return new Set(texts.flatMap(({ text }) => text.toLowerCase().match(UUID) ?? []));
}
