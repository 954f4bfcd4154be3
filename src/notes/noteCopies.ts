import { ensureCachedAttachment } from '../attachments/attachmentCache';
import { pictureName, posixPath, storedFileName, videoName } from '../attachments/attachmentFiles';
import { getNoteDownloadUrls } from '../attachments/attachmentsApi';
import { UNKNOWN_MIME } from '../attachments/clipboardMedia';
import { extensionOf } from '../attachments/fileNames';
import { commitNoteCopy, type NoteMediaFile } from '../attachments/noteMedia';
import { mintNoteAttachmentId } from '../attachments/noteMediaMeta';
import { attachmentKindOf, VIDEO } from '../db/attachmentKinds';
import { type NoteUpload, putNoteUpload } from '../db/noteUploads';
import { serialChain } from '../lib/serialChain';
import type { PastedAttachment } from '../platform/noteEditorView';
import { getState } from '../store/access';
import type { NoteMediaKind } from './noteErrors';
import { localNoteFile, resolveNoteAttachment } from './noteFiles';
import { isAttachmentId } from './noteVideos';

// Attachments pasted from one note into another. The service serves an attachment only as part of the note that it was
// added to, and deletes it with that note, so the other note gets a copy of its own.

/** The note in which each attachment was first seen in this run of the app. */
const homes = new Map<string, string>();

/** Records which note each attachment belongs to. An open note calls it with every id in its text. */
export function rememberHomes(noteId: string, attachmentIds: readonly string[]): void {
  for (const id of attachmentIds) if (!homes.has(id)) homes.set(id, noteId);
}

/** The note that an attachment belongs to. After a restart of the app, it is found by searching the notes' texts. */
const homeOf = (attachmentId: string): string | undefined =>
  homes.get(attachmentId) ??
  Object.values(getState().notes.notes)
    .flat()
    .find(({ body }) => body.includes(attachmentId))?.id;

const kindOf = ({ fileMime }: PastedAttachment): NoteMediaKind => {
  if (fileMime === undefined) return 'image';
  return attachmentKindOf(fileMime) === VIDEO ? 'video' : 'file';
};

/** The upload entry for note `to`'s own copy of an attachment of note `from`. The file has yet to be copied. */
export function copyFor(to: string, from: string, { attachmentId, fileName, fileMime }: PastedAttachment): NoteUpload {
  const { attachmentId: id, attachmentIdSeed } = mintNoteAttachmentId();
  const kind = kindOf({ attachmentId, fileMime });
  return {
    ...{ id, attachmentIdSeed, noteId: to, kind },
    copyOf: { id: attachmentId, noteId: from },
    fileName: { image: pictureName(id), video: videoName(id), file: storedFileName(id, fileName) }[kind],
    originalName: fileName,
    mimeType: fileMime || UNKNOWN_MIME,
    ...{ fileSize: null, thumbSize: null, width: null, height: null },
    addedAt: Date.now(),
  };
}

/** Queues a copy of a pasted attachment among the uploads. Null when the attachment is this note's own. */
export function keepNoteCopy(noteId: string, pasted: PastedAttachment): NoteUpload | null {
  if (!isAttachmentId(pasted.attachmentId)) return null;
  const home = homeOf(pasted.attachmentId);
  if (home === noteId) return null;
  // If no note contains the attachment, it may have been cut from this one before a restart. This one is then copied.
  const copy = copyFor(noteId, home ?? noteId, pasted);
  void putNoteUpload(copy);
  return copy;
}

export interface NoteCopy {
  media: NoteMediaFile;
  kind: NoteMediaKind;
}

async function sourceOf({ copyOf, kind, fileName }: NoteUpload): Promise<string | null> {
  const { id, noteId } = copyOf!;
  if (kind === 'image') return resolveNoteAttachment(noteId, id, null, { isImage: true });
  const local = await localNoteFile(id, fileName);
  if (local) return local;
  const ticket = await getNoteDownloadUrls(noteId, id).catch(() => null);
  return ensureCachedAttachment(id, ticket?.downloadUrl, extensionOf(fileName));
}

/** Copies files one at a time: all photos of a long note at once would take more memory than a phone has. */
const inTurn = serialChain();

async function copy(upload: NoteUpload): Promise<NoteCopy | null> {
  const { id: attachmentId, attachmentIdSeed, kind, originalName, mimeType } = upload;
  const uri = await sourceOf(upload);
  if (!uri) return null;
  const copyAs = async (as: NoteMediaKind): Promise<NoteCopy> => {
    const file = { path: posixPath(uri), kind: as, originalName, mimeType };
    return { kind: as, media: await inTurn(() => commitNoteCopy(file, { attachmentId, attachmentIdSeed })) };
  };
  // A video that this device cannot play is copied as a plain file.
  return copyAs(kind).catch((error) => (kind === 'video' ? copyAs('file') : Promise.reject(error)));
}

const copies = new Map<string, Promise<NoteCopy | null>>();

/** Makes the copy once; later calls get the same one. Null while the original is unavailable. */
export async function makeNoteCopy(upload: NoteUpload): Promise<NoteCopy | null> {
  const { id } = upload;
  const running = copies.get(id) ?? copy(upload);
  copies.set(id, running);
  const made = await running.catch((error) => {
    copies.delete(id);
    throw error;
  });
  if (!made) copies.delete(id);
  return made;
}
