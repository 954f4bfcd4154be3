import * as Y from 'yjs';
import { base64ToBytes, bytesToBase64 } from './base64';
import { wordsToKeep } from './keptWords';
import { yDocToDoc } from './noteCrdt';
import { toHtml } from './noteHtml';

// The collaborative document as a note stores it: its whole state as text. Two states of one note, written on two
// devices, become one that holds what either of them says.

/** The document that a stored state makes by itself; null for none and for one that cannot be read. */
export function readState(state: string | null | undefined): Y.Doc | null {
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

export const writeState = (ydoc: Y.Doc): string => bytesToBase64(Y.encodeStateAsUpdate(ydoc));

/** Documents that began apart say the same text in their own way: merged, each block would stand twice. */
export const sharesHistory = (a: Y.Doc, b: Y.Doc): boolean =>
  [...a.store.clients.keys()].some((client) => b.store.clients.has(client));

/** Brings into `ydoc` what `other` holds, and keeps the words of either. True when it lacked any of it, be it a deletion. */
export function takeIn(ydoc: Y.Doc, other: Y.Doc, origin?: unknown): boolean {
  let isNews = false;
  const hear = () => {
    isNews = true;
  };
  const kept = [...wordsToKeep(ydoc, other), ...wordsToKeep(other, ydoc)];
  ydoc.on('update', hear);
  ydoc.transact(() => {
    for (const update of [Y.encodeStateAsUpdate(other, Y.encodeStateVector(ydoc)), ...kept])
      Y.applyUpdate(ydoc, update, origin);
  }, origin);
  ydoc.off('update', hear);
  return isNews;
}

export interface StoredBody {
  /** The text form. */
  body: string;
  bodyCrdt: string;
}

/**
 * What two devices have stored of one note, as one. What holds no more than `theirs` comes back as `theirs`, letter for
 * letter, so that all devices end with what the service has and nobody answers. Null when there is no common past.
 */
export function mergeBodies(mine: StoredBody, theirs: StoredBody): StoredBody | null {
  const [own, merged] = [readState(mine.bodyCrdt), readState(theirs.bodyCrdt)];
  if (!own || !merged || !sharesHistory(own, merged)) return null;
  if (!takeIn(merged, own)) return theirs;
  return { body: toHtml(yDocToDoc(merged)), bodyCrdt: writeState(merged) };
}

export type MergeBodies = typeof mergeBodies;
