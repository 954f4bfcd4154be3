import { getState, getStore } from '../store/access';
import { removeNote, updateNoteBody, updateNoteTitle } from '../store/notesSlice';
import { findLiveNote } from '../store/rowReveal';
import type { NoteYDocBinding } from './noteBinding';
import { isBlankNoteBody, type NoteDoc } from './noteDoc';
import { fromHtml } from './noteHtml';

/** The quiet time after the last change. */
export const NOTE_SAVE_DEBOUNCE_MS = 300;
/** Who writes without a pause has no more than this to lose. */
export const NOTE_SAVE_LONGEST_MS = 1500;

/** Keeps what is written in one open note until it is saved. */
export class NoteSaver {
  private title: string | null = null;
  private bodyEdited = false;
  private pause: ReturnType<typeof setTimeout> | undefined;
  private limit: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly ref: { noteId: string; dateString: string },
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

  /** Compares with what the store holds now, which other devices change as well. */
  readonly flush = (): void => {
    clearTimeout(this.pause);
    clearTimeout(this.limit);
    this.limit = undefined;
    const { title, bodyEdited } = this;
    this.title = null;
    this.bodyEdited = false;
    const dispatch = getStore()?.dispatch;
    if (this.isViewer || !dispatch) return;

    const note = findLiveNote(getState(), this.ref.noteId);
    const place = { id: this.ref.noteId, dateString: note?.dateString ?? this.ref.dateString };
    if (title !== null && title !== (note?.title ?? '')) dispatch(updateNoteTitle({ ...place, title }));
    const binding = bodyEdited ? this.body() : null;
    const body = binding?.toHtml();
    if (binding && body !== note?.body) dispatch(updateNoteBody({ ...place, body, bodyCrdt: binding.encodedState() }));
  };
}

/** Takes away a note that was opened to be written and was left empty, here and on every other device. */
export function removeIfBlank(noteId: string, doc: NoteDoc): void {
  const note = findLiveNote(getState(), noteId);
  if (!note || note.title.trim() || !isBlankNoteBody(doc) || !isBlankNoteBody(fromHtml(note.body))) return;
  getStore()?.dispatch(removeNote({ id: noteId, dateString: note.dateString }));
}
