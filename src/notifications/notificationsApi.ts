import { isRecord } from '../lib/keyed';
import { api } from '../sync/apiClient';
import { complete } from '../sync/completeAnswer';
import type { FeedEntry, NotificationItem, NotificationsPage } from './records';

export const FEED_ENTRIES_PER_REQUEST_MAX = 50;

interface PageRequest {
  limit?: number;
  /** Asks for notifications older than this time, or of exactly this time with an id smaller than `beforeId`. */
  before?: string | null;
  beforeId?: string | null;
}

const isText = (value: unknown): value is string => typeof value === 'string';

/** Checks a notification from the service and empties fields of the wrong type. Null without an id or a time. */
export function readNotification(value: unknown): NotificationItem | null {
  if (!isRecord(value) || !isText(value.id) || !isText(value.createdAt)) return null;
  const { title, body, data, actor } = value;
  const isSound =
    isText(title) && isText(body) && (data == null || isRecord(data)) && (actor == null || isRecord(actor));
  if (isSound) return value as unknown as NotificationItem;
  return {
    ...(value as unknown as NotificationItem),
    title: isText(title) ? title : '',
    body: isText(body) ? body : '',
    data: isRecord(data) ? data : null,
    actor: isRecord(actor) ? (actor as unknown as NotificationItem['actor']) : null,
  };
}

const readNotifications = (values: readonly unknown[]): NotificationItem[] =>
  values.map(readNotification).filter((item) => item !== null);

/** Includes quiet notifications, which are the entries that the user's own phones add to the feed. */
export async function getNotifications({ limit, before, beforeId }: PageRequest = {}): Promise<NotificationsPage> {
  const query = ['quiet=1'];
  if (limit) query.push(`limit=${limit}`);
  if (before) query.push(`before=${encodeURIComponent(before)}`);
  if (before && beforeId) query.push(`beforeId=${encodeURIComponent(beforeId)}`);
  const page: NotificationsPage = complete(
    (await api.get(`/notifications?${query.join('&')}`)).data,
    ({ notifications, unreadCount }) => Array.isArray(notifications) && typeof unreadCount === 'number',
  );
  return { ...page, notifications: readNotifications(page.notifications) };
}

/** Returns how many notifications are still unread. */
export async function markNotificationsRead(
  which: { ids: string[] } | { all: true },
): Promise<{ unreadCount: number }> {
  return complete(
    (await api.post('/notifications/read', which)).data,
    ({ unreadCount }) => typeof unreadCount === 'number',
  );
}

/** Returns the notifications that the service created or updated from the entries. */
export async function postFeedEntries(entries: readonly FeedEntry[]): Promise<NotificationItem[]> {
  const { data } = await api.post('/notifications/entries', { entries });
  return readNotifications(data?.notifications ?? []);
}
