import { ATTACHMENT_COLUMNS } from './attachmentRows';
import { getDb } from './connection';
import { bringBack } from './loggedUpdate';
import { submitWriter, whenWritesSettled } from './queue';
import type { Attachment } from './records';

// What becomes of files whose owner has gone. All of it reads after the user's writes: an undo that is still on its way
// to the database has brought the owner back already.

async function read<Row>(sql: string): Promise<Row[]> {
  await whenWritesSettled();
  return (await getDb().run<Row>(sql)).rows;
}

const COLUMNS = ATTACHMENT_COLUMNS.map((column) => `a.${column}`).join(', ');

export type LeftAttachment = Attachment & {
  /** When its task was deleted. */
  taskDeletedAt: string;
  /** Whether the user of this phone deleted the task, and not somebody else or the end of a share. */
  deletedHere: 0 | 1;
  /** The service has yet to hear of the deletion, and may turn it down. */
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

/** The attachments of drafts: those that are still being written, and those that nobody can go on with. */
export function loadAttachmentsWithoutTask(): Promise<Attachment[]> {
  return read(`SELECT ${COLUMNS} FROM attachments a WHERE taskId NOT IN (SELECT id FROM tasks)`);
}

/**
 * A photo that is added to a task brings it back when somebody else has deleted it meanwhile, as new words do. False when
 * there is nothing to bring back, or the user has deleted it.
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
 * Every id whose files somebody may still need: those of stored attachments, and whatever notes and the uploads that they
 * wait for speak of. Deleted notes count, since they can come back.
 */
export async function loadOwnersOfFiles(): Promise<Set<string>> {
  const texts = await read<{ text: string }>(
    `SELECT id AS text FROM attachments WHERE deletedAt IS NULL
     UNION ALL SELECT body FROM notes WHERE body LIKE '%data-attachment-id%'
     UNION ALL SELECT key FROM feed_meta`,
  );
  return new Set(texts.flatMap(({ text }) => text.toLowerCase().match(UUID) ?? []));
}
