import type { List, Task } from '../db/records';
import { keyed } from '../lib/keyed';
import { isTaskOverdue } from '../notifications/reminderDates';

export interface BarCounts {
  /** The number of tasks, without those of lists that are hidden from "All". */
  all: number;
  byList: Record<string, number>;
}

/** Counts a day's open tasks for the pills. */
export function openTaskCounts(open: readonly Task[], lists: readonly List[]): BarCounts {
  const hidden = new Set(lists.filter(({ hiddenFromAll }) => hiddenFromAll).map(({ id }) => id));
  const counts: BarCounts = { all: 0, byList: keyed() };
  for (const { listId } of open) {
    if (!listId || !hidden.has(listId)) counts.all++;
    if (listId) counts.byList[listId] = (counts.byList[listId] ?? 0) + 1;
  }
  return counts;
}

export function overdueCounts(open: readonly Task[], lists: readonly List[], now: number): BarCounts {
  return openTaskCounts(
    open.filter((task) => isTaskOverdue(task, now)),
    lists,
  );
}
