import { getState, getStore } from '../store/access';
import { updateNoteBody } from '../store/notesSlice';
import { findLiveNote } from '../store/rowReveal';
import { noteBodyEditable } from './bodyEditable';
import { noteEditorContract } from './editorContract';
import { openBody } from './noteBinding';
import type { NoteBlock } from './noteDoc';

/** Appends a block to a note whose editor has closed. False when the note is gone or cannot be edited. */
export function addToClosedNote(noteId: string, block: NoteBlock): boolean {
  const note = findLiveNote(getState(), noteId);
  const dispatch = getStore()?.dispatch;
  if (!note || !dispatch) return false;
  const binding = openBody(note.bodyCrdt, note.body);
  const doc = binding.doc();
  const isEditable = noteBodyEditable(doc, noteEditorContract(), binding.ydoc);
  if (isEditable) {
    const body = binding.applyDoc([...doc, block]);
    dispatch(updateNoteBody({ id: noteId, dateString: note.dateString, body, bodyCrdt: binding.encodedState() }));
  }
  binding.destroy();
  return isEditable;
}
