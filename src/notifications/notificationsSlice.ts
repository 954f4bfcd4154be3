import { createSlice, original, type PayloadAction } from '@reduxjs/toolkit';
import { keyed } from '../lib/keyed';
import type { RootState } from '../store/state';
import { countsAsUnread, feedOrder, isLater } from './feedOrder';
import type { NotificationItem, NotificationsPage, PendingFeedEntry } from './records';

export interface NotificationsState {
  /** Always sorted by `feedOrder`, newest first. */
  items: NotificationItem[];
  unreadCount: number;
  /** The cursor of the next older page; null when none is known. */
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

/** The items without Immer's proxies, which are slow to search. Only valid until the reducer changes them. */
const itemsOf = (state: NotificationsState): readonly NotificationItem[] => original(state)?.items ?? state.items;

/** A copy of the list with `item` at its place in feed order, replacing the one with the same id. */
function withItem(items: readonly NotificationItem[], item: NotificationItem): NotificationItem[] {
  const others = items.filter(({ id }) => id !== item.id);
  let [from, to] = [0, others.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (feedOrder(item, others[middle]) < 0) to = middle;
    else from = middle + 1;
  }
  others.splice(from, 0, item);
  return others;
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

    /** Merges the newest page into the items. Items older than the page stay only if nothing is missing in between. */
    notificationsFirstPageLoaded(state, { payload: page }: PayloadAction<NotificationsPage>) {
      const items = itemsOf(state);
      const held = new Map(items.map((item) => [item.id, item]));
      const loaded = [...page.notifications].sort(feedOrder);
      const [newest, oldest] = [loaded[0], loaded.at(-1)];
      const inPage = new Set(loaded.map(({ id }) => id));
      const rest = items.filter(({ id }) => !inPage.has(id));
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

    /** Removes notifications that the service has withdrawn. */
    notificationsTakenBack(state, { payload }: PayloadAction<ReadonlySet<string>>) {
      state.items = itemsOf(state).filter(({ id }) => !payload.has(id)) as NotificationItem[];
    },

    notificationsPageAppended(state, { payload: page }: PayloadAction<NotificationsPage>) {
      const held = new Map(itemsOf(state).map((item) => [item.id, item]));
      for (const item of page.notifications) {
        const own = held.get(item.id);
        if (!own || isLater(item, own)) held.set(item.id, item);
      }
      state.items = [...held.values()].sort(feedOrder);
      state.unreadCount = page.unreadCount;
      takeCursor(state, page);
    },

    notificationReceived(state, { payload: item }: PayloadAction<NotificationItem>) {
      const items = itemsOf(state);
      const own = items.find(({ id }) => id === item.id);
      if (own && !isLater(item, own)) return;
      if (!own && countsAsUnread(item)) state.unreadCount++;
      state.items = withItem(items, own?.readAt ? { ...item, readAt: own.readAt } : item);
    },

    feedEntryReceived(state, { payload }: PayloadAction<NotificationItem>) {
      state.items = withItem(itemsOf(state), payload);
    },

    feedOutboxSettled(state, { payload }: PayloadAction<{ rows: NotificationItem[]; pending: PendingFeedEntry[] }>) {
      if (payload.rows.length) state.items = payload.rows.reduce(withItem, itemsOf(state)) as NotificationItem[];
      state.pending = keyed(payload.pending.map((entry) => [entry.dedupeKey, entry]));
    },

    notificationsMarkedRead(
      state,
      { payload }: PayloadAction<{ ids: string[] | 'all'; unreadCount: number; readAt: string }>,
    ) {
      const { ids, readAt } = payload;
      const meant = ids === 'all' ? null : new Set(ids);
      itemsOf(state).forEach((item, index) => {
        if (!item.readAt && (!meant || meant.has(item.id))) state.items[index].readAt = readAt;
      });
      state.unreadCount = payload.unreadCount;
    },

    clearNotificationsState: () => initialState,
  },
});

export const {
  setNotificationsStatus,
  notificationsFirstPageLoaded,
  notificationsPageAppended,
  notificationsTakenBack,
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
