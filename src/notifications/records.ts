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
  /** Orders the feed; a later one under the same id is a newer version. */
  createdAt: string;
  readAt?: string | null;
  /** Never counts as unread. */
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

/** A push that reaches the running app. */
export interface PushPayload {
  /** The id of the notification, except for some invitations. */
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
