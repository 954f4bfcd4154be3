import type { NotificationItem } from './records';

/** The content of a notification about several tasks assigned at once. */
export interface Burst {
  count: number;
  tasks: Array<{ id: string; text: string; dateString?: string }>;
  /** How many of `count` are missing from `tasks`. */
  more: number;
}

const read = new WeakMap<NotificationItem, Burst | null>();

function readBurst({ type, data }: NotificationItem): Burst | null {
  if (type !== 'task_assigned' || typeof data?.count !== 'number' || !Array.isArray(data.tasks)) return null;
  const tasks = data.tasks.filter((task) => typeof task?.id === 'string' && typeof task.text === 'string');
  return tasks.length ? { count: data.count, tasks, more: Math.max(0, data.count - tasks.length) } : null;
}

/** Reads the tasks from a notification about several tasks; null for all other notifications. Memoized. */
export function burstOf(item: NotificationItem): Burst | null {
  let burst = read.get(item);
  if (burst === undefined) {
    burst = readBurst(item);
    read.set(item, burst);
  }
  return burst;
}
