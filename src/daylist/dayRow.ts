import type { Bookmark, DayBuckets, Note, Task } from '../db/records';
import type { RootState } from '../store/state';
import type { AllClearRow } from './allClear';
import type { CompletedToggleRow } from './hideCompleted';

// The rows of a day page: stored records with their kind, the toggle for completed rows, and the all-clear block.

export type TaggedTask = Task & { _kind: 'task' };
export type TaggedNote = Note & { _kind: 'note'; completed: false };
export type TaggedBookmark = Bookmark & { _kind: 'bookmark'; completed: false; pinned: false };
export type ItemRow = TaggedTask | TaggedNote | TaggedBookmark;

export type DayRow = ItemRow | CompletedToggleRow | AllClearRow;

/** Gives a stored record the fields of a row. Memoized: the same record always gives the same row. */
function tagging<Stored extends object, Row>(tag: (record: Stored) => Row): (record: Stored) => Row {
  const rows = new WeakMap<Stored, Row>();
  return (record) => {
    let row = rows.get(record);
    if (!row) {
      row = tag(record);
      rows.set(record, row);
    }
    return row;
  };
}

export const tagTask = tagging((task: Task): TaggedTask => ({ ...task, _kind: 'task', pinned: !!task.pinned }));

export const tagNote = tagging(
  (note: Note): TaggedNote => ({ ...note, _kind: 'note', completed: false, pinned: !!note.pinned }),
);

export const tagBookmark = tagging(
  (bookmark: Bookmark): TaggedBookmark => ({ ...bookmark, _kind: 'bookmark', completed: false, pinned: false }),
);

function findInDays<Stored extends { id: string }, Row>(
  days: DayBuckets<Stored>,
  id: string,
  tag: (record: Stored) => Row,
): Row | undefined {
  for (const bucket of Object.values(days)) {
    const record = bucket.find((stored) => stored.id === id);
    if (record) return tag(record);
  }
  return undefined;
}

/**
 * The row as it is in the store now. A page may still show an older version, or a row that has moved to another day.
 */
export function findItemRow({ tasks, notes, bookmarks }: RootState, id: string): ItemRow | undefined {
  return (
    findInDays(tasks.tasks, id, tagTask) ??
    findInDays(notes.notes, id, tagNote) ??
    findInDays(bookmarks.bookmarks, id, tagBookmark)
  );
}
