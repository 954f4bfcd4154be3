import { type Columns, fullRowInsert, fullRowUpdate, IS_GIVEN_ROW } from './fullRow';
import { writeChanged, writeStamped } from './loggedUpdate';
import { listChange, manyRowsUpdate } from './manyRows';
import { submitWrite, submitWriter } from './queue';
import type { Bookmark, SentField } from './records';
import { stampOfColumns } from './stampedFields';

function commonColumns(bookmark: Bookmark): Columns<Exclude<SentField<Bookmark>, 'createdDate' | 'deletedAt'>> {
  return {
    label: bookmark.label ?? '',
    dateString: bookmark.dateString,
    listId: bookmark.listId ?? null,
    sortKey: bookmark.sortKey ?? null,
    sortKeyUpdatedAt: bookmark.sortKeyUpdatedAt ?? null,
    updatedDate: bookmark.updatedDate,
  };
}

export async function insertBookmarkIntoDatabase(bookmark: Bookmark): Promise<void> {
  const columns = { id: bookmark.id, ...commonColumns(bookmark), createdDate: bookmark.createdDate };
  try {
    await submitWrite(...fullRowInsert('bookmarks', columns));
  } catch (error) {
    console.error('[database][insertBookmarkIntoDatabase] error', error);
  }
}

/**
 * Writes the whole bookmark, or only the fields that differ from `before` if it is given. Either way, the bookmark is
 * restored if it was deleted.
 */
export async function updateBookmarkInDatabase(bookmark: Bookmark, before?: Bookmark | null): Promise<void> {
  const columns = commonColumns(bookmark);
  try {
    if (before) await submitWriter(() => writeChanged('bookmark', bookmark, columns, commonColumns(before)));
    else await submitWrite(...fullRowUpdate('bookmarks', bookmark.id, columns, stampOfColumns('bookmark')));
  } catch (error) {
    console.error('[database][updateBookmarkInDatabase] error', error);
  }
}

export async function returnBookmarksInDatabase(bookmarks: readonly Bookmark[]): Promise<void> {
  await submitWrite(...manyRowsUpdate('bookmarks', bookmarks.map(listChange)));
}

export const DBUpdateBookmarkSortKey = (id: string, sortKey: string, sortKeyUpdatedAt: string) =>
  writeStamped('bookmark', id, { sortKey, sortKeyUpdatedAt });

export async function softDeleteBookmarkInDatabase(id: string, stamp: string): Promise<void> {
  try {
    await submitWrite(`UPDATE bookmarks SET deletedAt = ? WHERE ${IS_GIVEN_ROW}`, [stamp, id]);
  } catch (error) {
    console.error('[database][softDeleteBookmarkInDatabase] error', error);
  }
}
