import { parseUtcMillis } from '../db/values';
import type { NotificationItem } from './records';

/** The notification's time in epoch milliseconds; 0 when it cannot be read. */
function instantOf(item: Pick<NotificationItem, 'createdAt'>): number {
  return parseUtcMillis(item.createdAt) || 0;
}

/** Sorts newest first; at the same time, the greater id comes first, compared as plain text. */
export function feedOrder(a: NotificationItem, b: NotificationItem): number {
  const byInstant = instantOf(b) - instantOf(a);
  if (byInstant) return byInstant;
  return a.id === b.id ? 0 : a.id > b.id ? -1 : 1;
}

export function isLater(a: NotificationItem, b: NotificationItem): boolean {
  return instantOf(a) > instantOf(b);
}

export function countsAsUnread(item: NotificationItem): boolean {
  return !item.readAt && item.quiet !== true;
}
