import * as Y from 'yjs';
import { applyDocToYArray, bodyOf, reconcileDocIntoYArray, yDocToDoc } from './noteCrdt';
import { blocksEqual, docsEqual, emptyDoc, type NoteBlock, type NoteDoc, normalizeDoc } from './noteDoc';
import { fromHtml, toHtml } from './noteHtml';
import { readState, sharesHistory, takeIn, writeState } from './storedState';

// What an update of the collaborative document came from, compared by identity.
const LOCAL_ORIGIN = Symbol('tolvo.note.local');
const REMOTE_ORIGIN = Symbol('tolvo.note.remote');

/** The blocks of `now`, those that did not change being the very ones of `was`. */
function keepUnchanged(was: NoteDoc, now: readonly NoteBlock[]): NoteDoc {
  const shorter = Math.min(was.length, now.length);
  let start = 0;
  while (start < shorter && blocksEqual(was[start], now[start])) start++;
  let end = 0;
  while (end < shorter - start && blocksEqual(was.at(-1 - end)!, now.at(-1 - end)!)) end++;
  const changed = normalizeDoc(now.slice(start, now.length - end)).filter((block) => block !== null);
  return [...was.slice(0, start), ...changed, ...was.slice(was.length - end)];
}

/** One note's body while its editor is open: whole documents go in and come out, and the states of other devices merge. */
export class NoteYDocBinding {
  /** Another one once a stored state has been taken over. */
  ydoc: Y.Doc;
  body: Y.Array<unknown>;
  /** What `ydoc` holds, until somebody else changes it. */
  private known: NoteDoc | null = null;
  private encoded: string | null = null;
  /** The state last given or taken: the store hands it back. */
  lastState: string | null = null;
  /** Whether the document holds more than the state that came last from another device. */
  holdsMore = false;
  /** Whether something was written here since the state was last given. */
  private hasUnsaved = false;
  private readonly listeners = new Set<() => void>();

  constructor(ydoc: Y.Doc = new Y.Doc()) {
    this.ydoc = ydoc;
    this.body = bodyOf(ydoc);
    this.listen();
  }

  private readonly onUpdate = (_update: Uint8Array, origin: unknown) => {
    this.encoded = null;
    if (origin !== LOCAL_ORIGIN) this.known = null;
    else {
      this.hasUnsaved = true;
      for (const listener of this.listeners) listener();
    }
  };

  private listen(): void {
    this.ydoc.on('update', this.onUpdate);
  }

  /** True when the state gave the empty body its blocks. */
  seedFromCrdt(state: string | null | undefined): boolean {
    const stored = this.body.length ? null : readState(state);
    if (!stored) return false;
    this.replace(stored);
    return this.body.length > 0;
  }

  seedFromHtml(html: string | null | undefined): string {
    this.seedFromDoc(fromHtml(html));
    return this.toHtml();
  }

  seedFromDoc(doc: readonly NoteBlock[] = emptyDoc()): NoteDoc {
    if (!this.body.length) applyDocToYArray(doc, this.body, this.ydoc);
    return this.doc();
  }

  /** What the note stores. It takes long in a long note: ask when saving, not at every key. */
  encodedState(): string {
    this.encoded ??= writeState(this.ydoc);
    this.lastState = this.encoded;
    this.hasUnsaved = false;
    return this.encoded;
  }

  /** False when the state changed nothing: it cannot be read, or what is being written here is about to replace it. */
  applyRemoteUpdate(state: string): boolean {
    const remote = readState(state);
    if (!remote) return false;
    const isRelated = !bodyOf(remote).length || sharesHistory(this.ydoc, remote);
    if (!isRelated && this.hasUnsaved) return false;
    if (!isRelated) this.replace(new Y.Doc());
    takeIn(this.ydoc, remote, REMOTE_ORIGIN);
    this.holdsMore = takeIn(remote, this.ydoc);
    this.lastState = state;
    remote.destroy();
    return true;
  }

  private replace(ydoc: Y.Doc): void {
    this.ydoc.destroy();
    this.ydoc = ydoc;
    this.body = bodyOf(ydoc);
    this.known = null;
    this.encoded = null;
    this.listen();
  }

  /** Hears of every change that was made here. */
  onLocalUpdate(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  /** Gives the HTML of the document as it then stands. `caret` as the editor tells it. */
  applyDoc(doc: readonly NoteBlock[] = emptyDoc(), caret?: number): string {
    const was = this.doc();
    const now = keepUnchanged(was, doc);
    if (now.length !== was.length || now.some((block, index) => block !== was[index])) {
      this.known = now;
      reconcileDocIntoYArray(now, this.body, this.ydoc, LOCAL_ORIGIN, { was, caret });
    }
    return this.toHtml();
  }

  applyHtml(html: string | null | undefined, caret?: number): string {
    return this.applyDoc(fromHtml(html), caret);
  }

  doc(): NoteDoc {
    this.known ??= yDocToDoc(this.ydoc);
    return this.known;
  }

  toHtml(): string {
    return toHtml(this.doc());
  }

  isEmpty(): boolean {
    return !this.body.length || docsEqual(this.doc(), emptyDoc());
  }

  destroy(): void {
    this.ydoc.destroy();
  }
}

/** The body as a note stores it, which clients without a collaborative document write as text alone. */
export function openBody(bodyCrdt: string | null | undefined, html: string): NoteYDocBinding {
  const binding = new NoteYDocBinding();
  if (!binding.seedFromCrdt(bodyCrdt)) binding.seedFromHtml(html);
  return binding;
}
