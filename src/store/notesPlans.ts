import { logNoteChange } from '../db/changeLog';
import {
  DBUpdateNoteArchived,
  DBUpdateNotePinned,
  DBUpdateNoteSortKey,
  insertNoteIntoDatabase,
  softDeleteNoteInDatabase,
  updateNoteInDatabase,
} from '../db/noteRows';
import { noteToPayload } from '../db/payloads';
import type { Note } from '../db/records';
import { getCurrentDateTimeString } from '../lib/dates';
import { telemetry } from '../telemetry/telemetry';
import { changedRow, leftDay, type RowRef } from './dayBuckets';
import {
  addNote,
  moveNote,
  removeNote,
  restoreNote,
  setNoteArchived,
  setNotePinned,
  setNoteSortKey,
  updateNote,
  updateNoteBody,
  updateNoteTitle,
} from './notesSlice';
import type { Plan, Plans } from './plans';

const writing =
  (write: (note: Note) => Promise<unknown>, operation: 'insert' | 'update' = 'update', counter?: string): Plan =>
  (payload: RowRef, before, after) => {
    const note = changedRow(payload?.id, before.notes.notes, after.notes.notes);
    if (!note) return;

    void write(note);
    logNoteChange(operation, note.id, noteToPayload(note));
    if (counter) telemetry.count(counter);
  };

export const notesPlans: Plans = {
  [addNote.type]: writing(insertNoteIntoDatabase, 'insert', 'note.create'),
  [updateNote.type]: writing(updateNoteInDatabase),
  [updateNoteTitle.type]: writing(updateNoteInDatabase),
  [updateNoteBody.type]: writing(updateNoteInDatabase),
  [moveNote.type]: writing(updateNoteInDatabase),
  [restoreNote.type]: writing(updateNoteInDatabase, 'insert'),
  [setNotePinned.type]: writing(DBUpdateNotePinned),
  [setNoteArchived.type]: writing(DBUpdateNoteArchived),
  [setNoteSortKey.type]: writing((note) => DBUpdateNoteSortKey(note.id, note.sortKey!, note.sortKeyUpdatedAt!)),
  [removeNote.type]: (ref: RowRef, before, after) => {
    if (!leftDay(ref, before.notes.notes, after.notes.notes)) return;

    void softDeleteNoteInDatabase(ref.id, getCurrentDateTimeString());
    logNoteChange('delete', ref.id, null);
  },
};
