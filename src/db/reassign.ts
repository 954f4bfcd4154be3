import type { SqlConnection } from '../platform/sqlite';
import { normalizeAssigneeIds } from './assignees';
import { tableOf, updateAndLog } from './loggedUpdate';
import type { DayEntity } from './rowChanges';
import { stampAfter } from './values';

// Moving what a list holds to another list, or to none. Each moved row gets its entry in the change log.

/** A move without a time gives way to any that somebody has made on purpose, and leaves the row's clock alone. */
type Reassign = (
  db: SqlConnection,
  fromListId: string,
  toListId: string | null,
  movedAt: string | null,
) => Promise<void>;

const stampOf = (before: string, movedAt: string | null) => (movedAt ? stampAfter(before, movedAt) : before);

const liveRows = async (db: SqlConnection, kind: DayEntity, columns: string, listId: string) =>
  (await db.run(`SELECT ${columns} FROM ${tableOf(kind)} WHERE listId = ? AND deletedAt IS NULL`, [listId])).rows;

/** People are assigned within a list, so a task that leaves it has nobody. */
export const reassignTasksAndLog: Reassign = async (db, fromListId, toListId, movedAt) => {
  const rows = await liveRows(db, 'task', 'id, assigneeUserIds, assigneesUpdatedAt, updatedDate', fromListId);
  for (const { id, assigneeUserIds, assigneesUpdatedAt, updatedDate } of rows) {
    const stamp = stampOf(updatedDate, movedAt);
    const hadAssignees = normalizeAssigneeIds(assigneeUserIds).length > 0;
    const columns = {
      listId: toListId,
      assigneeUserIds: null,
      assigneesUpdatedAt: hadAssignees ? stampOf(assigneesUpdatedAt, movedAt) : assigneesUpdatedAt,
    };
    await updateAndLog(db, 'task', id, { columns, stamp, givesWay: !movedAt });
  }
};

const reassignKind =
  (kind: DayEntity): Reassign =>
  async (db, fromListId, toListId, movedAt) => {
    for (const { id, updatedDate } of await liveRows(db, kind, 'id, updatedDate', fromListId)) {
      const stamp = stampOf(updatedDate, movedAt);
      await updateAndLog(db, kind, id, { columns: { listId: toListId }, stamp, givesWay: !movedAt });
    }
  };

export const reassignNotesAndLog = reassignKind('note');
export const reassignBookmarksAndLog = reassignKind('bookmark');

export const reassignAndLog: Reassign = async (...move) => {
  await reassignTasksAndLog(...move);
  await reassignNotesAndLog(...move);
  await reassignBookmarksAndLog(...move);
};
