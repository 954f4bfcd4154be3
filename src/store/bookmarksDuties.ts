import {
  DBUpdateBookmarkSortKey,
  insertBookmarkIntoDatabase,
  returnBookmarksInDatabase,
  softDeleteBookmarkInDatabase,
  updateBookmarkInDatabase,
} from '../db/bookmarkRows';
import { logBookmarkChange, logChanges } from '../db/changeLog';
import { updatePayload } from '../db/loggedUpdate';
import type { Bookmark } from '../db/records';
import { stampAfter } from '../db/values';
import { bookmarkSlice } from './bookmarksSlice';
import { changedRow, changedRows, type ListRows, leftDay, type RowRef, rowsById } from './dayBuckets';
import { type Duty, dutiesOf, MEMORY_ONLY } from './duties';
import { givenList, placeOf, type Rights, storedOrGivenList, storedRow } from './rights';

const ADDS: Rights<RowRef> = { touches: givenList };
const CHANGES: Rights<RowRef> = { touches: storedOrGivenList('bookmarks') };

const bookmarkBefore = storedRow<Bookmark>('bookmarks');

const writing = (
  rights: Rights<RowRef>,
  write: (bookmark: Bookmark, before?: Bookmark) => Promise<unknown>,
  operation: 'insert' | 'update' = 'update',
): Duty<RowRef> => ({
  rights,
  writes(payload, before, after) {
    const bookmark = changedRow(payload?.id, before.bookmarks.bookmarks, after.bookmarks.bookmarks);
    if (!bookmark) return;

    const old = operation === 'update' ? bookmarkBefore(before, payload) : undefined;
    void write(bookmark, old);
    // A restored bookmark is compared with the action's payload, which is the bookmark from before its deletion.
    logBookmarkChange(operation, bookmark.id, updatePayload('bookmark', bookmark, old ?? payload));
  },
  sends: 'push',
});

export const bookmarksDuties = dutiesOf(bookmarkSlice, {
  addBookmark: writing(ADDS, insertBookmarkIntoDatabase, 'insert'),
  updateBookmark: writing({ ...CHANGES, moves: bookmarkBefore }, updateBookmarkInDatabase),
  restoreBookmark: writing(ADDS, updateBookmarkInDatabase, 'insert'),
  setBookmarkSortKey: writing({ ...CHANGES, places: placeOf('bookmarks') }, ({ id, sortKey, sortKeyUpdatedAt }) =>
    DBUpdateBookmarkSortKey(id, sortKey!, sortKeyUpdatedAt!),
  ),
  removeBookmark: {
    rights: CHANGES,
    writes(ref, before, after) {
      if (!leftDay(ref, before.bookmarks.bookmarks, after.bookmarks.bookmarks)) return;

      const stamp = stampAfter(storedRow('bookmarks')(before, ref)?.updatedDate);
      void softDeleteBookmarkInDatabase(ref.id, stamp);
      logBookmarkChange('delete', ref.id, null, stamp);
    },
    sends: 'push',
  },
  setAllBookmarks: MEMORY_ONLY,
  returnListBookmarks: {
    rights: { touches: givenList },
    writes(_payload: ListRows, before, after) {
      const bookmarks = changedRows(before.bookmarks.bookmarks, after.bookmarks.bookmarks);
      if (!bookmarks.length) return;

      void returnBookmarksInDatabase(bookmarks);
      const old = rowsById(before.bookmarks.bookmarks);
      void logChanges(
        'bookmark',
        'update',
        bookmarks.map((bookmark) => ({
          id: bookmark.id,
          payload: updatePayload('bookmark', bookmark, old.get(bookmark.id)),
        })),
      );
    },
    sends: 'push',
  },
  reassignListBookmarks: MEMORY_ONLY,
  removeListBookmarks: MEMORY_ONLY,
});
