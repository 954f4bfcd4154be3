import { createSelector, createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { Bookmark, DayBuckets } from '../db/records';
import { stampAfter } from '../db/values';
import { getCurrentDateTimeString } from '../lib/dates';
import { keyed } from '../lib/keyed';
import {
  bucketOf,
  findInDay,
  keyAfterAll,
  type ListRows,
  type RowRef,
  removeWhere,
  replaceRows,
  returnToList,
  takeFromDay,
} from './dayBuckets';
import type { RootState } from './state';

export interface BookmarksState {
  bookmarks: DayBuckets<Bookmark>;
}

export interface NewBookmark extends RowRef {
  label?: string;
  listId?: string | null;
  sortKey?: string | null;
}

const initialState: BookmarksState = { bookmarks: keyed() };

const namesARow = (payload: RowRef | undefined) => !!payload?.id && !!payload.dateString;

export const bookmarkSlice = createSlice({
  name: 'bookmarks',
  initialState,
  reducers: {
    setAllBookmarks(state, { payload }: PayloadAction<{ bookmarks?: DayBuckets<Bookmark> }>) {
      state.bookmarks = payload?.bookmarks ?? {};
    },

    reassignListBookmarks(state, { payload }: PayloadAction<{ fromListId: string; toListId?: string | null }>) {
      replaceRows(state.bookmarks, (bookmark) =>
        bookmark.listId === payload.fromListId ? { ...bookmark, listId: payload.toListId ?? null } : bookmark,
      );
    },

    returnListBookmarks(state, { payload }: PayloadAction<ListRows>) {
      returnToList(state.bookmarks, payload);
    },

    removeListBookmarks(state, { payload }: PayloadAction<{ listId: string }>) {
      removeWhere(state.bookmarks, (bookmark) => bookmark.listId === payload.listId);
    },

    addBookmark(state, { payload }: PayloadAction<NewBookmark>) {
      if (!namesARow(payload)) return;

      const bucket = bucketOf(state.bookmarks, payload.dateString);
      const now = getCurrentDateTimeString();
      bucket.push({
        id: payload.id,
        label: payload.label ?? '',
        dateString: payload.dateString,
        listId: payload.listId ?? null,
        sortKey: typeof payload.sortKey === 'string' ? payload.sortKey : keyAfterAll(bucket),
        sortKeyUpdatedAt: now,
        createdDate: now,
        updatedDate: now,
      });
    },

    updateBookmark(state, { payload }: PayloadAction<RowRef & { label?: string; listId?: string | null }>) {
      if (!namesARow(payload)) return;
      const bookmark = findInDay(state.bookmarks, payload);
      if (!bookmark) return;

      const { label = bookmark.label, listId = bookmark.listId ?? null } = payload;
      if (label === bookmark.label && listId === (bookmark.listId ?? null)) return;
      bookmark.label = label;
      bookmark.listId = listId;
      bookmark.updatedDate = stampAfter(bookmark.updatedDate);
    },

    setBookmarkSortKey(state, { payload }: PayloadAction<RowRef & { sortKey: string; sortKeyUpdatedAt?: string }>) {
      const bookmark = findInDay(state.bookmarks, payload);
      if (!bookmark || typeof payload.sortKey !== 'string' || !payload.sortKey) return;

      bookmark.sortKey = payload.sortKey;
      bookmark.sortKeyUpdatedAt = stampAfter(bookmark.sortKeyUpdatedAt, payload.sortKeyUpdatedAt || undefined);
    },

    removeBookmark(state, { payload }: PayloadAction<RowRef>) {
      takeFromDay(state.bookmarks, payload);
    },

    restoreBookmark(state, { payload }: PayloadAction<Bookmark>) {
      takeFromDay(state.bookmarks, payload);
      bucketOf(state.bookmarks, payload.dateString).push({ ...payload, updatedDate: stampAfter(payload.updatedDate) });
    },
  },
});

export const {
  setAllBookmarks,
  reassignListBookmarks,
  removeListBookmarks,
  returnListBookmarks,
  addBookmark,
  updateBookmark,
  setBookmarkSortKey,
  removeBookmark,
  restoreBookmark,
} = bookmarkSlice.actions;

const NO_BOOKMARKS: Bookmark[] = [];

export const selectBookmarksByDate: (state: RootState, dateString: string) => Bookmark[] = createSelector(
  [(state: RootState) => state.bookmarks.bookmarks, (_state: RootState, dateString: string) => dateString],
  (bookmarks, dateString) => bookmarks[dateString] ?? NO_BOOKMARKS,
);

export default bookmarkSlice.reducer;
