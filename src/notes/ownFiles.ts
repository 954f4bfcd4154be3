import * as Y from 'yjs';
import type { NoteUpload } from '../db/noteUploads';
import { copyFor } from './noteCopies';
import { blocksOf } from './noteDoc';
import { fromHtml } from './noteHtml';
import { isAttachmentId } from './noteVideos';
import { readState, writeState } from './storedState';

/** Replaces attachment ids in a stored document, even in blocks that this version does not know. */
function renameFiles(state: string | null, ids: ReadonlyMap<unknown, string>): string | null {
  const ydoc = readState(state);
  if (!ydoc) return state;
  for (const item of [...ydoc.store.clients.values()].flat()) {
    if (!(item instanceof Y.Item) || item.deleted || item.parentSub !== 'attachmentId') continue;
    const id = ids.get(item.content.getContent()[0]);
    // In a document from somebody else, an "attachmentId" can stand anywhere, not only in a map.
    if (id && item.parent instanceof Y.Map) item.parent.set('attachmentId', id);
  }
  const renamed = writeState(ydoc);
  ydoc.destroy();
  return renamed;
}

interface NoteBody {
  /** The note's text as HTML. */
  body: string;
  bodyCrdt: string | null;
}

/**
 * Prepares the body of note `from` for its copy, note `to`: each file gets a new id, and an upload entry for a copy of
 * its own. Files in `waiting` were never uploaded, so they move to the new note and keep their ids.
 */
export function giveOwnFiles(
  { body, bodyCrdt }: NoteBody,
  { from, to, waiting }: { from: string; to: string; waiting: readonly string[] },
): NoteBody & { copies: NoteUpload[] } {
  const copies = new Map<string, NoteUpload>();
  for (const block of blocksOf(fromHtml(body))) {
    if (block.type !== 'image' && block.type !== 'fileChip') continue;
    const { attachmentId: id } = block;
    if (isAttachmentId(id) && !copies.has(id) && !waiting.includes(id)) copies.set(id, copyFor(to, from, block));
  }
  const ids = new Map([...copies].map(([old, { id }]) => [old, id]));
  return {
    body: [...ids].reduce((text, [old, id]) => text.replaceAll(old, id), body),
    bodyCrdt: renameFiles(bodyCrdt, ids),
    copies: [...copies.values()],
  };
}

export type GiveOwnFiles = typeof giveOwnFiles;
