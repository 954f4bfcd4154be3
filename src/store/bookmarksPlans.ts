import {
  DBUpdateBookmarkSortKey,
  insertBookmarkIntoDatabase,
  softDeleteBookmarkInDatabase,
  updateBookmarkInDatabase,
} from '../db/bookmarkRows';
import { logBookmarkChange } from '../db/changeLog';
import { bookmarkToPayload } from '../db/payloads';
import type { Bookmark } from '../db/records';
import { getCurrentDateTimeString } from '../lib/dates';
import { addBookmark, removeBookmark, setBookmarkSortKey, updateBookmark } from './bookmarksSlice';
import { changedRow, leftDay, type RowRef } from './dayBuckets';
import type { Plan, Plans } from './plans';

const writing =
  (write: (bookmark: Bookmark) => Promise<unknown>, operation: 'insert' | 'update' = 'update'): Plan =>
  (payload: RowRef, before, after) => {
    const bookmark = changedRow(payload?.id, before.bookmarks.bookmarks, after.bookmarks.bookmarks);
    if (!bookmark) return;

    void write(bookmark);
    logBookmarkChange(operation, bookmark.id, bookmarkToPayload(bookmark));
  };

export const bookmarksPlans: Plans = {
  [addBookmark.type]: writing(insertBookmarkIntoDatabase, 'insert'),
  [updateBookmark.type]: writing(updateBookmarkInDatabase),
  [setBookmarkSortKey.type]: writing(({ id, sortKey, sortKeyUpdatedAt }) =>
    DBUpdateBookmarkSortKey(id, sortKey!, sortKeyUpdatedAt!),
  ),
  [removeBookmark.type]: (ref: RowRef, before, after) => {
    if (!leftDay(ref, before.bookmarks.bookmarks, after.bookmarks.bookmarks)) return;

    void softDeleteBookmarkInDatabase(ref.id, getCurrentDateTimeString());
    logBookmarkChange('delete', ref.id, null);
  },
};
