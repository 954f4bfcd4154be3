import type { Person } from '../sharing/records';

/** One entry of the notifications feed. */
export interface NotificationItem {
  id: string;
  type: string;
  title: string;
  body: string;
  actor?: (Person & { id: string }) | null;
  entityType?: string | null;
  entityId?: string | null;
  data?: Record<string, any> | null;
  /** The feed is sorted by this time. If the same id arrives again with a later time, that is a newer version. */
  createdAt: string;
  readAt?: string | null;
  /** A quiet notification never counts as unread. */
  quiet?: boolean;
  dedupeKey?: string | null;
}

export interface NotificationsPage {
  notifications: NotificationItem[];
  unreadCount: number;
  nextCursor: string | null;
  nextCursorId?: string | null;
}

/** An entry that the phone itself posts to the feed. */
export interface FeedEntry {
  type: 'day_summary' | 'reminder_rang' | string;
  dedupeKey: string;
  title: string;
  body: string;
  data: Record<string, any>;
}

export type PendingFeedEntry = FeedEntry & { createdAt: string };

/** A push message that reaches the running app. */
export interface PushPayload {
  /** The notification's id. Pushes for some invitations have another one. */
  id: string;
  title: string;
  body: string;
  data: Record<string, any>;
}

export interface UnseenEntry {
  entityId: string;
  entityType: 'task' | 'note' | 'bookmark';
  listId: string;
  addedByUserId: string | null;
  addedAt: string;
}
