import { noteEditOf } from '../db/refusedRows';
import { getState, getStore } from '../store/access';
import { removeNote, updateNoteBody, updateNoteTitle } from '../store/notesSlice';
import { findLiveNote } from '../store/rowReveal';
import { selectIsViewerForItem } from '../store/sharingRights';
import { keepOwnWords } from '../sync/ownWords';
import type { NoteYDocBinding } from './noteBinding';
import { isBlankNoteBody, type NoteDoc } from './noteDoc';
import { fromHtml } from './noteHtml';

/** The pause after the last change, before it is saved. */
export const NOTE_SAVE_DEBOUNCE_MS = 300;
/** While somebody types without a pause, the note is saved at least this often. */
export const NOTE_SAVE_LONGEST_MS = 1500;

/** Holds the edits of one open note and saves them, debounced. */
export class NoteSaver {
  private title: string | null = null;
  private bodyEdited = false;
  private pause: ReturnType<typeof setTimeout> | undefined;
  private limit: ReturnType<typeof setTimeout> | undefined;

  constructor(
    /** `copyId` is for a new note that keeps the user's words if this one is deleted or becomes read-only meanwhile. */
    private readonly ref: { noteId: string; copyId: string },
    private readonly isViewer: boolean,
    private readonly body: () => NoteYDocBinding | null | undefined,
  ) {}

  /** Whether a title waits to be saved. */
  get holdsTitle(): boolean {
    return this.title !== null;
  }

  editTitle(title: string): void {
    this.title = title;
    this.saveSoon();
  }

  editBody(): void {
    this.bodyEdited = true;
    this.saveSoon();
  }

  private saveSoon(): void {
    clearTimeout(this.pause);
    this.pause = setTimeout(this.flush, NOTE_SAVE_DEBOUNCE_MS);
    this.limit ??= setTimeout(this.flush, NOTE_SAVE_LONGEST_MS);
  }

  /** Saves all edits at once, except those that the store already holds, for example after a sync. */
  readonly flush = (): void => {
    clearTimeout(this.pause);
    clearTimeout(this.limit);
    this.limit = undefined;
    const { title, bodyEdited } = this;
    this.title = null;
    this.bodyEdited = false;
    const store = getStore();
    if (this.isViewer || !store) return;

    const { noteId: id, copyId } = this.ref;
    const find = () => findLiveNote(getState(), id);
    const note = find();
    const binding = bodyEdited ? this.body() : null;
    const html = binding?.toHtml();
    const body = binding && html !== note?.body && { body: html, bodyCrdt: binding.encodedState() };
    const isRenamed = title !== null && title !== note?.title;
    if (!body && !isRenamed) return;
    if (!note || selectIsViewerForItem(getState(), { ...note, _kind: 'note' })) {
      void keepOwnWords(store, 'note', note ?? { id }, copyId, { ...(isRenamed && { title }), ...body });
      return;
    }
    const place = { id, dateString: note.dateString };
    if (isRenamed) store.dispatch(updateNoteTitle({ ...place, title }));
    if (body) store.dispatch(updateNoteBody({ ...place, ...body }));
    void noteEditOf('note', id, copyId, find()!.title);
  };
}

/** Deletes a new note that was left empty, unless another device has written in it. */
export function removeIfBlank(noteId: string, doc: NoteDoc): void {
  const note = findLiveNote(getState(), noteId);
  if (!note || note.title.trim() || !isBlankNoteBody(doc) || !isBlankNoteBody(fromHtml(note.body))) return;
  getStore()?.dispatch(removeNote({ id: noteId, dateString: note.dateString }));
}
