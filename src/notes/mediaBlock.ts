import { UNKNOWN_MIME } from '../attachments/clipboardMedia';
import type { NoteMediaFile } from '../attachments/noteMedia';
import type { NoteBlock } from './noteDoc';
import type { NoteMediaKind } from './noteErrors';

type MediaBlock = Extract<NoteBlock, { type: 'image' | 'fileChip' }>;

/** The block that represents a photo, video or file in a note's document. */
export function mediaBlockOf(media: NoteMediaFile, kind: NoteMediaKind): MediaBlock {
  const { id: attachmentId, originalName, fileName, fileSize, mimeType } = media;
  if (kind === 'image') return { type: 'image', attachmentId };
  const facts = { fileName: originalName || fileName, fileSize: fileSize ?? 0, fileMime: mimeType || UNKNOWN_MIME };
  return { type: 'fileChip', attachmentId, ...facts };
}
