import type { Task } from '../db/records';
import { parseUtcMillis } from '../db/values';
import { toMarkingFormat } from '../lib/dates';

const DAY_KEY = /^\d{4}-\d{2}-\d{2}$/;

type Placed = Pick<Task, 'createdDate' | 'dateStringUpdatedAt'>;
type Planned = Placed & Pick<Task, 'completed' | 'deletedAt' | 'dateString' | 'firstDueDate'>;

/** The local date on which a task was put on its day, by being created or moved; null when no timestamp can be read. */
function placedOnDay(task: Placed): string | null {
  const stamps = [task.createdDate, task.dateStringUpdatedAt].map(parseUtcMillis).filter(Number.isFinite);
  return stamps.length ? toMarkingFormat(new Date(Math.max(...stamps))) : null;
}

/** Whether an open task was put on today's page on an earlier day, rather than carried over to it. */
export function isPlannedForToday(task: Planned | null | undefined, todayDate: string): boolean {
  if (!task || task.completed || task.deletedAt || !DAY_KEY.test(todayDate)) return false;
  if (task.dateString !== todayDate || task.firstDueDate !== todayDate) return false;
  const placed = placedOnDay(task);
  return placed !== null && placed < todayDate;
}
