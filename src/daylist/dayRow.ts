import type { Bookmark, Note, Task } from '../db/records';
import type { AllClearRow } from './allClear';
import type { CompletedToggle } from './hideCompleted';

// The rows of a day page: stored records with their kind, and two marker rows.

export type TaskRow = Task & { _kind: 'task' };
export type NoteRow = Note & { _kind: 'note'; completed: false };
export type BookmarkRow = Bookmark & { _kind: 'bookmark'; completed: false; pinned: false };
export type ItemRow = TaskRow | NoteRow | BookmarkRow;

export type DayRow = ItemRow | CompletedToggle | AllClearRow;

/** Gives a stored record the fields of a row; the same record always gives the same row. */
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

export const tagTask = tagging((task: Task): TaskRow => ({ ...task, _kind: 'task', pinned: !!task.pinned }));

export const tagNote = tagging(
  (note: Note): NoteRow => ({ ...note, _kind: 'note', completed: false, pinned: !!note.pinned }),
);

export const tagBookmark = tagging(
  (bookmark: Bookmark): BookmarkRow => ({ ...bookmark, _kind: 'bookmark', completed: false, pinned: false }),
);
