import { ensureCachedAttachment, getCachedAttachmentUri } from '../attachments/attachmentCache';
import { photoPath, pictureName, posixPath, storedFileName } from '../attachments/attachmentFiles';
import { getNoteDownloadUrls, patchNoteImageMeta } from '../attachments/attachmentsApi';
import { extensionOf, openFileName } from '../attachments/fileNames';
import { openFile, whileDownloading } from '../attachments/fileOpen';
import { type Dimensions, imageDimensionsOf } from '../attachments/mediaFacts';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { ApiError } from '../sync/apiError';
import { toast } from '../ui/toast';
import { blocksOf, type FileChipBlock, type NoteBlock } from './noteDoc';
import { isAttachmentId, localFileUri } from './noteVideos';

/** Ids of pictures whose size has been sent to the service, successfully or not. */
const measured = new Set<string>();

/** Tells the service a picture's size, so that other devices can reserve room for it before it is downloaded. */
async function backfillNoteImageMeta(noteId: string, attachmentId: string, uri: string): Promise<void> {
  if (measured.has(attachmentId)) return;
  measured.add(attachmentId);
  try {
    const picture = await device().pictures.load(posixPath(uri));
    const size = imageDimensionsOf(picture);
    picture.release();
    if (size) await patchNoteImageMeta(noteId, attachmentId, size);
  } catch {
    // The size only reserves room: without it, other devices show the picture all the same.
  }
}

/** Null if the file must be downloaded. A file added on this device is found even if the download cache is empty. */
export async function localNoteFile(attachmentId: string, name: string | null | undefined): Promise<string | null> {
  const cached = await getCachedAttachmentUri(attachmentId).catch(() => null);
  return cached ?? localFileUri(photoPath(storedFileName(attachmentId, name)));
}

/** The attachment's file, downloaded if need be. Null if there is none, or if `isImage` is set and it is no picture. */
export async function resolveNoteAttachment(
  noteId: string,
  attachmentId: string,
  onSize?: ((size: Dimensions) => void) | null,
  { isImage = false } = {},
): Promise<string | null> {
  if (!isAttachmentId(attachmentId)) return null;
  const shown = async (uri: string | null) =>
    uri && (!isImage || (await device().pictures.isSafe(posixPath(uri)))) ? uri : null;
  try {
    const local = await getCachedAttachmentUri(attachmentId);
    // A picture added on this device is found even if it was never uploaded or the download cache was cleared.
    const own = local ?? (isImage ? await localFileUri(photoPath(pictureName(attachmentId))) : null);
    if (own) return await shown(own);
    const ticket = await getNoteDownloadUrls(noteId, attachmentId);
    const size = imageDimensionsOf(ticket);
    if (size) onSize?.(size);
    const uri = await shown(await ensureCachedAttachment(attachmentId, ticket.downloadUrl));
    if (uri && !size && isImage) void backfillNoteImageMeta(noteId, attachmentId, uri);
    return uri;
  } catch {
    // Callers may ask again later, when there is a connection.
    return null;
  }
}

export function fileChipOf(doc: readonly NoteBlock[] | null | undefined, attachmentId: string): FileChipBlock | null {
  for (const block of blocksOf(doc)) if (block.type === 'fileChip' && block.attachmentId === attachmentId) return block;
  return null;
}

interface NoteChip {
  attachmentId?: string | null;
  fileName?: string | null;
  mimeType?: string | null;
}

async function downloadChip(noteId: string, attachmentId: string, name: string): Promise<string | null> {
  try {
    const { downloadUrl } = await getNoteDownloadUrls(noteId, attachmentId);
    const uri = await ensureCachedAttachment(attachmentId, downloadUrl, extensionOf(name));
    if (uri) return posixPath(uri);
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) {
      toast.error(i18n.t('attachments.fileNotAvailable'));
      return null;
    }
  }
  toast.error(i18n.t('attachments.fileFetchFailed'));
  return null;
}

/** Opens a note's file outside the app. */
export async function openNoteChip({ attachmentId, fileName, mimeType }: NoteChip, noteId: string): Promise<void> {
  if (!isAttachmentId(attachmentId) || !noteId) {
    toast.error(i18n.t('attachments.fileNotAvailable'));
    return;
  }
  const name = openFileName({ name: fileName, mimeType, id: attachmentId });
  await openFile({
    name,
    mimeType: mimeType ?? null,
    locate: async () => {
      const local = await localNoteFile(attachmentId, fileName);
      return local ? posixPath(local) : whileDownloading(() => downloadChip(noteId, attachmentId, name));
    },
  });
}
