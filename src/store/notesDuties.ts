import { logChanges, logNoteChange } from '../db/changeLog';
import { updatePayload } from '../db/loggedUpdate';
import { updateNoteBodyInDatabase } from '../db/noteBodies';
import {
  DBUpdateNoteArchived,
  DBUpdateNotePinned,
  DBUpdateNoteSortKey,
  insertNoteIntoDatabase,
  returnNotesInDatabase,
  reviveNoteInDatabase,
  softDeleteNoteInDatabase,
  updateNoteInDatabase,
} from '../db/noteRows';
import { noteToPayload } from '../db/payloads';
import type { Note } from '../db/records';
import { stampAfter } from '../db/values';
import { telemetry } from '../telemetry/telemetry';
import { changedRow, changedRows, type ListRows, leftDay, type RowRef, rowsById } from './dayBuckets';
import { type Duty, dutiesOf, MEMORY_ONLY } from './duties';
import { noteSlice } from './notesSlice';
import { givenList, noteItselfThen, placeOf, type Rights, storedList, storedOrGivenList, storedRow } from './rights';

const ADDS: Rights<RowRef> = { touches: noteItselfThen(givenList) };
const CHANGES: Rights<RowRef> = { touches: noteItselfThen(storedList('notes')) };
const MOVES: Rights<RowRef> = { touches: noteItselfThen(storedOrGivenList('notes')), moves: storedRow('notes') };

const noteBefore = storedRow<Note>('notes');

const writing = (
  rights: Rights<RowRef>,
  write: (note: Note, before: Note) => Promise<unknown>,
  operation: 'insert' | 'update' = 'update',
): Duty<RowRef> => ({
  rights,
  writes(payload, before, after) {
    const note = changedRow(payload?.id, before.notes.notes, after.notes.notes);
    if (!note) return;

    // When a note is restored, the action's payload is the note as it was before its deletion.
    const old = operation === 'insert' ? (payload as Note) : noteBefore(before, payload)!;
    void write(note, old);
    logNoteChange(operation, note.id, updatePayload('note', note, old));
  },
  sends: 'push',
});

export const notesDuties = dutiesOf(noteSlice, {
  addNote: {
    rights: ADDS,
    writes(payload, before, after) {
      const note = changedRow(payload?.id, before.notes.notes, after.notes.notes);
      if (!note) return;

      void insertNoteIntoDatabase(note);
      logNoteChange('insert', note.id, noteToPayload(note));
      telemetry.count('note.create');
    },
    sends: 'push',
  },
  updateNote: writing(MOVES, updateNoteInDatabase),
  updateNoteTitle: writing(CHANGES, updateNoteInDatabase),
  updateNoteBody: writing(CHANGES, updateNoteBodyInDatabase),
  moveNote: writing(MOVES, updateNoteInDatabase),
  restoreNote: writing(ADDS, reviveNoteInDatabase, 'insert'),
  setNotePinned: writing(CHANGES, DBUpdateNotePinned),
  setNoteArchived: writing(CHANGES, DBUpdateNoteArchived),
  setNoteSortKey: writing({ ...CHANGES, places: placeOf('notes') }, (note) =>
    DBUpdateNoteSortKey(note.id, note.sortKey!, note.sortKeyUpdatedAt!),
  ),
  removeNote: {
    rights: CHANGES,
    writes(ref, before, after) {
      if (!leftDay(ref, before.notes.notes, after.notes.notes)) return;

      const stamp = stampAfter(storedRow('notes')(before, ref)?.updatedDate);
      void softDeleteNoteInDatabase(ref.id, stamp);
      logNoteChange('delete', ref.id, null, stamp);
    },
    sends: 'push',
  },
  setAllNotes: MEMORY_ONLY,
  returnListNotes: {
    rights: { touches: givenList },
    writes(_payload: ListRows, before, after) {
      const notes = changedRows(before.notes.notes, after.notes.notes);
      if (!notes.length) return;

      void returnNotesInDatabase(notes);
      const old = rowsById(before.notes.notes);
      void logChanges(
        'note',
        'update',
        notes.map((note) => ({ id: note.id, payload: updatePayload('note', note, old.get(note.id)) })),
      );
    },
    sends: 'push',
  },
  reassignListNotes: MEMORY_ONLY,
  removeListNotes: MEMORY_ONLY,
});
