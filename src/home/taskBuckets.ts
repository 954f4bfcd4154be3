import { hasSameClocks } from '../daylist/rowArrivals';
import type { DayBuckets, Task } from '../db/records';

/** Whether the store holds the same tasks for a day as the database, regardless of their order. */
export function sameTaskBucket(shown: readonly Task[] | undefined, stored: readonly Task[]): boolean {
  if (!shown || shown.length !== stored.length) return false;
  const byId = new Map(shown.map((task) => [task.id, task]));
  return stored.every((row) => {
    const task = byId.get(row.id);
    return (
      !!task &&
      hasSameClocks(task, row) &&
      task.completed === row.completed &&
      task.sortKey === row.sortKey &&
      task.text === row.text
    );
  });
}

/** Rows that the store still files under another day although the database has them on today. */
export function findStrayTaskRows(
  tasksByDate: DayBuckets<Task>,
  stored: readonly Task[],
  today: string,
): Array<{ id: string; dateString: string }> {
  const ids = new Set(stored.map(({ id }) => id));
  return Object.keys(tasksByDate)
    .filter((day) => day !== today)
    .flatMap((day) => tasksByDate[day].filter(({ id }) => ids.has(id)).map(({ id }) => ({ id, dateString: day })));
}
