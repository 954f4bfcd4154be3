import {
  type Columns,
  fullRowInsert,
  fullRowUpdate,
  IS_GIVEN_ROW,
  ON_SHOWN_DAY,
  type PinnedRow,
  pinColumns,
} from './fullRow';
import { writeChanged, writeStamped } from './loggedUpdate';
import { listChange, manyRowsUpdate } from './manyRows';
import { submitWrite, submitWriter } from './queue';
import type { Note, SentField } from './records';
import { DAY_STAMP, stampOfColumns } from './stampedFields';

/** The columns that a write of the whole note sets. */
export function noteColumns(note: Note): Columns<Exclude<SentField<Note>, 'createdDate' | 'deletedAt'>> {
  return {
    title: note.title ?? '',
    body: note.body ?? '',
    dateString: note.dateString,
    dateStringUpdatedAt: note.dateStringUpdatedAt ?? null,
    listId: note.listId ?? null,
    ...pinColumns(note),
    archivedDate: note.archivedDate ?? null,
    archivedUpdatedAt: note.archivedUpdatedAt ?? null,
    bodyCrdt: note.bodyCrdt ?? null,
    bodyCrdtUpdatedAt: note.bodyCrdtUpdatedAt ?? null,
    updatedDate: note.updatedDate,
  };
}

const STAMP_OF = {
  ...stampOfColumns('note'),
  ...DAY_STAMP,
  // `body` is the text of the document in `bodyCrdt`. The editor always saves both, so they share a timestamp.
  body: 'bodyCrdtUpdatedAt',
  bodyCrdt: 'bodyCrdtUpdatedAt',
  bodyCrdtUpdatedAt: 'bodyCrdtUpdatedAt',
};

export async function insertNoteIntoDatabase(note: Note): Promise<void> {
  const columns = { id: note.id, ...noteColumns(note), createdDate: note.createdDate };
  try {
    await submitWrite(...fullRowInsert('notes', columns));
  } catch (error) {
    console.error('[database][insertNoteIntoDatabase] error', error);
  }
}

/** Writes the whole note, or only the fields that differ from `before` if it is given. Restores a deleted note. */
export async function updateNoteInDatabase(note: Note, before?: Note | null): Promise<void> {
  const columns = noteColumns(note);
  try {
    if (before) await submitWriter(() => writeChanged('note', note, columns, noteColumns(before)));
    else await submitWrite(...fullRowUpdate('notes', note.id, columns, STAMP_OF));
  } catch (error) {
    console.error('[database][updateNoteInDatabase] error', error);
  }
}

/** Brings a deleted note back as it was, apart from what others have changed since. */
export async function reviveNoteInDatabase(note: Note): Promise<void> {
  const { body, ...columns } = noteColumns(note);
  // A body without a document has no timestamp, so it could overwrite a newer stored body. It is left out.
  const written = note.bodyCrdt ? { ...columns, body } : columns;
  await submitWrite(...fullRowUpdate('notes', note.id, written, STAMP_OF, true));
}

export async function returnNotesInDatabase(notes: readonly Note[]): Promise<void> {
  await submitWrite(...manyRowsUpdate('notes', notes.map(listChange)));
}

export const DBUpdateNotePinned = (note: PinnedRow) => writeStamped('note', note.id, pinColumns(note));

type ArchivedNote = Pick<Note, 'id' | 'dateString' | 'archivedDate' | 'archivedUpdatedAt'>;

export async function DBUpdateNoteArchived(note: ArchivedNote): Promise<void> {
  await submitWrite(`UPDATE notes SET archivedDate = ?, archivedUpdatedAt = ?, ${ON_SHOWN_DAY} WHERE ${IS_GIVEN_ROW}`, [
    note.archivedDate ?? null,
    note.archivedUpdatedAt ?? null,
    note.archivedDate ? note.dateString : null,
    note.id,
  ]);
}

export const DBUpdateNoteSortKey = (id: string, sortKey: string, sortKeyUpdatedAt: string) =>
  writeStamped('note', id, { sortKey, sortKeyUpdatedAt });

export async function softDeleteNoteInDatabase(id: string, stamp: string): Promise<void> {
  try {
    await submitWrite(`UPDATE notes SET deletedAt = ? WHERE ${IS_GIVEN_ROW}`, [stamp, id]);
  } catch (error) {
    console.error('[database][softDeleteNoteInDatabase] error', error);
  }
}
