import * as Y from 'yjs';
import { base64ToBytes, bytesToBase64 } from './base64';
import { applyDocToYArray, bodyOf, reconcileDocIntoYArray, yDocToDoc } from './noteCrdt';
import { blocksEqual, docsEqual, emptyDoc, type NoteBlock, type NoteDoc, normalizeDoc } from './noteDoc';
import { fromHtml, toHtml } from './noteHtml';

// What an update of the collaborative document came from, compared by identity.
export const LOCAL_ORIGIN = Symbol('tolvo.note.local');
export const REMOTE_ORIGIN = Symbol('tolvo.note.remote');

/** The document that a stored state makes by itself; null for none and for one that cannot be read. */
function readState(state: string | null | undefined): Y.Doc | null {
  if (!state) return null;
  const ydoc = new Y.Doc();
  try {
    Y.applyUpdate(ydoc, base64ToBytes(state));
    return ydoc;
  } catch {
    // A damaged state can fail halfway and leave blocks behind: they go with this document.
    ydoc.destroy();
    return null;
  }
}

const sharesHistory = (a: Y.Doc, b: Y.Doc) => [...a.store.clients.keys()].some((client) => b.store.clients.has(client));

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
  /** Nobody has written here yet; all there is came from the note's text. */
  private onlySeeded = false;
  private readonly listeners = new Set<() => void>();

  constructor(ydoc: Y.Doc = new Y.Doc()) {
    this.ydoc = ydoc;
    this.body = bodyOf(ydoc);
    this.listen();
  }

  private readonly onUpdate = (_update: Uint8Array, origin: unknown) => {
    this.encoded = null;
    if (origin !== LOCAL_ORIGIN) this.known = null;
    else for (const listener of this.listeners) listener();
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
    if (!this.body.length) {
      applyDocToYArray(doc, this.body, this.ydoc);
      this.onlySeeded = true;
    }
    return this.doc();
  }

  /** What the note stores. It takes long in a long note: ask when saving, not at every key. */
  encodedState(): string {
    this.encoded ??= bytesToBase64(Y.encodeStateAsUpdate(this.ydoc));
    this.lastState = this.encoded;
    return this.encoded;
  }

  applyRemoteUpdate(state: string): boolean {
    const remote = readState(state);
    if (!remote) return false;
    // Another client made its document of the same text in its own way: merged, each block would stand twice.
    if (this.onlySeeded && bodyOf(remote).length && !sharesHistory(this.ydoc, remote)) this.replace(new Y.Doc());
    Y.applyUpdate(this.ydoc, base64ToBytes(state), REMOTE_ORIGIN);
    this.holdsMore = !docsEqual(yDocToDoc(remote), this.doc());
    this.lastState = state;
    this.onlySeeded = false;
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

  /** Gives the HTML of the document as it then stands. */
  applyDoc(doc: readonly NoteBlock[] = emptyDoc()): string {
    const was = this.doc();
    const now = keepUnchanged(was, doc);
    if (now.length !== was.length || now.some((block, index) => block !== was[index])) {
      this.known = now;
      this.onlySeeded = false;
      reconcileDocIntoYArray(now, this.body, this.ydoc, LOCAL_ORIGIN, was);
    }
    return this.toHtml();
  }

  applyHtml(html: string | null | undefined): string {
    return this.applyDoc(fromHtml(html));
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
