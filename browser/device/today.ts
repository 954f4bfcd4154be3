import { getDb } from '../../src/db/connection';
import { IS_OPEN_TASK } from '../../src/db/schema';
import { getTodayString } from '../../src/lib/dates';

// Database queries for reminders and the app icon's badge. Run them only after the app has opened the database.

/** Includes earlier days: the app will move their open tasks to today. */
const OPEN_TODAY = `FROM tasks WHERE dateString <= ? AND ${IS_OPEN_TASK}`;

/** The texts of today's open tasks, in no particular order. */
export function openTasksToday(): string[] {
  const { rows } = getDb().runSync<{ text: string | null }>(`SELECT text ${OPEN_TODAY}`, [getTodayString()]);
  return rows.map(({ text }) => text ?? '');
}

export function countOpenTasksToday(): number {
  return getDb().runSync<{ count: number }>(`SELECT COUNT(*) AS count ${OPEN_TODAY}`, [getTodayString()]).rows[0].count;
}

/** A task's current text and reminder time. Null if the task is done or deleted, or has no reminder. */
export function openReminder(taskId: string): { text: string; time: string } | null {
  const [task] = getDb().runSync<{ text: string | null; time: string | null }>(
    `SELECT text, time FROM tasks WHERE id = ? AND ${IS_OPEN_TASK}`,
    [taskId],
  ).rows;
  return task?.time ? { text: task.text ?? '', time: task.time } : null;
}

export interface DailySetting {
  enabled: boolean;
  id: string;
  time: string | null;
}

export function readDailySetting(): DailySetting {
  const [row] = getDb().runSync(
    'SELECT dailyNotificationEnabled, dailyNotificationUuid, dailyNotificationTime FROM settings WHERE id = 1',
  ).rows;
  return {
    enabled: row?.dailyNotificationEnabled === 1,
    id: row?.dailyNotificationUuid ?? '',
    time: row?.dailyNotificationTime ?? null,
  };
}
