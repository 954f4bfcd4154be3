import { deleteAttachmentFiles, pictureName } from '../attachments/attachmentFiles';
import type { AttachmentRecord } from '../attachments/attachmentsSlice';
import { commitNoteCopy, type NoteMediaFile } from '../attachments/noteMedia';
import { locateAttachmentFile } from '../attachments/openAttachmentFile';
import { isPhoto, isVideo } from '../db/attachmentKinds';
import { mediaBlockOf } from './mediaBlock';
import { openBody } from './noteBinding';
import { emptyDoc } from './noteDoc';
import type { NoteMediaKind } from './noteErrors';
import { keepNoteUpload, resumeNoteUploads } from './noteUploads';

// When a task becomes a note, the note gets copies of the task's photos, videos and files. The originals are deleted
// with the task.

interface Piece {
  media: NoteMediaFile;
  kind: NoteMediaKind;
}

async function pieceOf(attachment: AttachmentRecord, path: string): Promise<Piece> {
  const { originalName, mimeType, createdDate } = attachment;
  const kind = isPhoto(attachment) ? 'image' : isVideo(attachment) ? 'video' : 'file';
  const recordedAt = Date.parse(createdDate);
  return { kind, media: await commitNoteCopy({ path, kind, originalName, mimeType, recordedAt }) };
}

async function drop(pieces: readonly Piece[]): Promise<void> {
  for (const { media } of pieces) {
    const picture = pictureName(media.id);
    await deleteAttachmentFiles({ fileName: media.fileName, thumbName: picture, originThumbName: picture });
  }
}

export interface NoteOfMedia {
  body: string;
  bodyCrdt: string;
  /** Queues the files for upload. To be called before the note is created. */
  keepFor(noteId: string): void;
  send(): void;
  /** Deletes the copies; for when no note was created after all. */
  drop(): void;
}

/** Copies all attachments or none. If one is missing, tells the user and returns null. Drafts have no `taskId`. */
export async function noteOfMedia(
  attachments: readonly AttachmentRecord[],
  taskId: string | null,
): Promise<NoteOfMedia | null> {
  const pieces: Piece[] = [];
  try {
    for (const attachment of attachments) {
      const name = attachment.fileName ?? attachment.originalName ?? '';
      const path = await locateAttachmentFile(attachment, taskId, name);
      if (!path) {
        await drop(pieces);
        return null;
      }
      pieces.push(await pieceOf(attachment, path));
    }
  } catch (error) {
    await drop(pieces);
    throw error;
  }
  const binding = openBody(null, '');
  const body = binding.applyDoc([...pieces.map(({ media, kind }) => mediaBlockOf(media, kind)), ...emptyDoc()]);
  const bodyCrdt = binding.encodedState();
  binding.destroy();
  return {
    body,
    bodyCrdt,
    keepFor(noteId) {
      for (const { media, kind } of pieces) keepNoteUpload(noteId, media, kind);
    },
    send: () => void resumeNoteUploads(),
    drop: () => void drop(pieces),
  };
}
