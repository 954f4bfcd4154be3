import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { keyed } from '../lib/keyed';
import type { RootState } from '../store/state';
import { countsAsUnread, feedOrder, isLater } from './feedOrder';
import type { NotificationItem, NotificationsPage, PendingFeedEntry } from './records';

export interface NotificationsState {
  /** Always in feed order. */
  items: NotificationItem[];
  unreadCount: number;
  /** The next older page; null when none is known. */
  nextCursor: string | null;
  nextCursorId: string | null;
  status: 'idle' | 'loading' | 'ready' | 'error';
  /** Entries that still wait to be posted, by dedupe key. */
  pending: Record<string, PendingFeedEntry>;
}

const initialState: NotificationsState = {
  items: [],
  unreadCount: 0,
  nextCursor: null,
  nextCursorId: null,
  status: 'idle',
  pending: keyed(),
};

function place(items: NotificationItem[], item: NotificationItem): void {
  const index = items.findIndex((other) => feedOrder(item, other) < 0);
  items.splice(index < 0 ? items.length : index, 0, item);
}

function take(items: NotificationItem[], id: string): NotificationItem | undefined {
  const index = items.findIndex((item) => item.id === id);
  return index < 0 ? undefined : items.splice(index, 1)[0];
}

function placeQuietly(items: NotificationItem[], item: NotificationItem): void {
  take(items, item.id);
  place(items, item);
}

function takeCursor(state: NotificationsState, page: NotificationsPage): void {
  state.nextCursor = page.nextCursor ?? null;
  state.nextCursorId = page.nextCursorId ?? null;
}

export const notificationsSlice = createSlice({
  name: 'notifications',
  initialState,
  reducers: {
    setNotificationsStatus(state, { payload }: PayloadAction<NotificationsState['status']>) {
      state.status = payload;
    },

    /** Merges the newest page with the items held: newer ones stay on top, older ones only while nothing is missing between. */
    notificationsFirstPageLoaded(state, { payload: page }: PayloadAction<NotificationsPage>) {
      const held = new Map(state.items.map((item) => [item.id, item]));
      const loaded = [...page.notifications].sort(feedOrder);
      const [newest, oldest] = [loaded[0], loaded.at(-1)];
      const inPage = new Set(loaded.map(({ id }) => id));
      const rest = state.items.filter(({ id }) => !inPage.has(id));
      const overlaps = loaded.some((item) => {
        const own = held.get(item.id);
        return own && !isLater(own, item) && !isLater(item, own);
      });

      const newer = rest.filter((item) => !newest || feedOrder(item, newest) < 0);
      const older = overlaps && oldest ? rest.filter((item) => feedOrder(item, oldest) > 0) : [];
      const merged = loaded.map((item) => {
        const own = held.get(item.id);
        return own && isLater(own, item) ? own : item;
      });
      state.items = [...newer, ...merged, ...older].sort(feedOrder);
      state.unreadCount = page.unreadCount + newer.filter(countsAsUnread).length;
      if (!older.length) takeCursor(state, page);
      state.status = 'ready';
    },

    notificationsPageAppended(state, { payload: page }: PayloadAction<NotificationsPage>) {
      for (const item of page.notifications) {
        const own = state.items.find(({ id }) => id === item.id);
        if (!own || isLater(item, own)) placeQuietly(state.items, item);
      }
      state.unreadCount = page.unreadCount;
      takeCursor(state, page);
    },

    notificationReceived(state, { payload: item }: PayloadAction<NotificationItem>) {
      const own = state.items.find(({ id }) => id === item.id);
      if (own && !isLater(item, own)) return;
      if (!own && countsAsUnread(item)) state.unreadCount++;
      placeQuietly(state.items, own?.readAt ? { ...item, readAt: own.readAt } : item);
    },

    feedEntryReceived(state, { payload }: PayloadAction<NotificationItem>) {
      placeQuietly(state.items, payload);
    },

    feedOutboxSettled(state, { payload }: PayloadAction<{ rows: NotificationItem[]; pending: PendingFeedEntry[] }>) {
      for (const row of payload.rows) placeQuietly(state.items, row);
      state.pending = keyed(payload.pending.map((entry) => [entry.dedupeKey, entry]));
    },

    notificationsMarkedRead(
      state,
      { payload }: PayloadAction<{ ids: string[] | 'all'; unreadCount: number; readAt: string }>,
    ) {
      const { ids, readAt } = payload;
      for (const item of state.items)
        if (!item.readAt && (ids === 'all' || ids.includes(item.id))) item.readAt = readAt;
      state.unreadCount = payload.unreadCount;
    },

    clearNotificationsState: () => initialState,
  },
});

export const {
  setNotificationsStatus,
  notificationsFirstPageLoaded,
  notificationsPageAppended,
  notificationReceived,
  feedEntryReceived,
  feedOutboxSettled,
  notificationsMarkedRead,
  clearNotificationsState,
} = notificationsSlice.actions;

export const selectNotificationItems = (state: RootState) => state.notifications.items;
export const selectNotificationsUnreadCount = (state: RootState) => state.notifications.unreadCount;
export const selectNotificationsStatus = (state: RootState) => state.notifications.status;
export const selectNotificationsHasMore = (state: RootState) => state.notifications.nextCursor !== null;
export const selectFeedPending = (state: RootState) => state.notifications.pending;

export default notificationsSlice.reducer;
