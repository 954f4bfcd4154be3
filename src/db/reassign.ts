import type { SqlConnection } from '../platform/sqlite';
import { normalizeAssigneeIds } from './assignees';
import { type DayEntity, tableOf, updateAndLog } from './loggedUpdate';

// Moving what a list holds to another list, or to none. Each moved row gets its entry in the change log.

type Reassign = (db: SqlConnection, fromListId: string, toListId: string | null, stamp: string) => Promise<void>;

const liveRows = async (db: SqlConnection, kind: DayEntity, columns: string, listId: string) =>
  (await db.run(`SELECT ${columns} FROM ${tableOf(kind)} WHERE listId = ? AND deletedAt IS NULL`, [listId])).rows;

/** People are assigned within a list, so a task that leaves it has nobody. */
export const reassignTasksAndLog: Reassign = async (db, fromListId, toListId, stamp) => {
  const rows = await liveRows(db, 'task', 'id, assigneeUserIds, assigneesUpdatedAt', fromListId);
  for (const { id, assigneeUserIds, assigneesUpdatedAt } of rows) {
    const hadAssignees = normalizeAssigneeIds(assigneeUserIds).length > 0;
    const columns = {
      listId: toListId,
      assigneeUserIds: null,
      assigneesUpdatedAt: hadAssignees ? stamp : assigneesUpdatedAt,
    };
    await updateAndLog(db, 'task', id, { columns, stamp });
  }
};

const reassignKind =
  (kind: DayEntity): Reassign =>
  async (db, fromListId, toListId, stamp) => {
    for (const { id } of await liveRows(db, kind, 'id', fromListId))
      await updateAndLog(db, kind, id, { columns: { listId: toListId }, stamp });
  };

export const reassignNotesAndLog = reassignKind('note');
export const reassignBookmarksAndLog = reassignKind('bookmark');

export const reassignAndLog: Reassign = async (...move) => {
  await reassignTasksAndLog(...move);
  await reassignNotesAndLog(...move);
  await reassignBookmarksAndLog(...move);
};
