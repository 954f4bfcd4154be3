import { normalizeAssigneeIds } from '../db/assignees';
import { reminderDueMs } from './reminderDates';
import { type PendingReminder, wholeMinute } from './reminderWatchList';

/** When alarms are brought in line with the tasks, new ones are added only until the device holds this many. */
export const REMINDER_CAP = 60;

/** A task with a reminder, as the database has it. */
export interface ReminderRow {
  id: string;
  text?: string | null;
  time: string;
  /** Set when the task's list belongs to somebody else. */
  ownerId?: string | null;
  /** The ids of the people whom the task is assigned to, as a JSON array. */
  assigneeUserIds?: string | null;
  completed?: unknown;
  deletedAt?: unknown;
}

export interface ReconcileInputs<Row extends ReminderRow> {
  rows: readonly Row[];
  /** The alarms that the device holds. */
  pending: readonly PendingReminder[];
  nowMs: number;
  myUserId?: string | null;
  /** How long before its time a reminder rings. */
  offsetSec?: number;
  /** The row being edited, whose alarm is left alone until the edit ends. */
  editingId?: string | null;
  cap?: number;
}

/** The changes that bring the device's alarms in line with the tasks. Valid alarms are never cancelled to make room. */
export function planReminderReconcile<Row extends ReminderRow>(
  inputs: ReconcileInputs<Row>,
): { schedule: Row[]; cancel: string[] } {
  const { rows, pending, nowMs, myUserId, offsetSec = 0, editingId, cap = REMINDER_CAP } = inputs;
  const rowsById = new Map(rows.filter(({ id }) => id).map((row) => [row.id, row]));
  const isOpen = (row: Row) => !row.completed && !row.deletedAt;
  const isMine = ({ ownerId, assigneeUserIds }: Row) =>
    !ownerId || (!!myUserId && normalizeAssigneeIds(assigneeUserIds).includes(myUserId.toLowerCase()));

  const schedule: Row[] = [];
  const cancel: string[] = [];
  const seen = new Set(editingId ? [editingId] : []);
  let kept = 0;
  for (const { id, time, offsetSec: ownOffset } of pending) {
    if (!id) continue;
    seen.add(id);
    const row = rowsById.get(id);
    const due = reminderDueMs(row?.time);
    if (id === editingId) {
      kept++;
    } else if (row && isOpen(row) && due > nowMs) {
      kept++;
      if (reminderDueMs(time) !== due || ownOffset !== offsetSec) schedule.push(row);
    } else {
      cancel.push(id);
    }
  }

  const missing = [...rowsById.values()]
    .filter((row) => !seen.has(row.id) && isOpen(row) && isMine(row))
    // Skips reminders whose advance notice is already due: they have probably rung, and would ring a second time.
    .filter(({ time }) => wholeMinute(reminderDueMs(time) - offsetSec * 1000) > nowMs)
    .sort((a, b) => reminderDueMs(a.time) - reminderDueMs(b.time));
  schedule.push(...missing.slice(0, Math.max(0, cap - kept)));
  return { schedule, cancel };
}
