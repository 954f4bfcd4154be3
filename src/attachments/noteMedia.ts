import type { NoteUpload } from '../db/noteUploads';
import { newId } from '../lib/ids';
import { device } from '../platform/device';
import { NO_ROOM } from '../platform/files';
import { seedCacheFromLocalFile } from './attachmentCache';
import {
  checkFileSize,
  ensureAttachmentDirs,
  extractExtension,
  isTooLarge,
  moveFile,
  noteVideoPosterPath,
  originThumbPath,
  pendingPath,
  photoPath,
  pictureName,
  posixPath,
  storedFileName,
  thumbPath,
  videoFinalPath,
  videoName,
} from './attachmentFiles';
import { becomesPhoto, type ClipboardMediaItem, UNKNOWN_MIME } from './clipboardMedia';
import { type MintedNoteId, mintNoteAttachmentId } from './noteMediaMeta';
import { compressFromPending } from './photoFiles';
import { pickDocuments, pickPhotoFile } from './pickedFiles';
import { VIDEO_MIME, videoFileName } from './videoLimits';
import { makeVideoPoster, NO_POSTER } from './videoPoster';

// Turns photos, videos and files for a note into stored files. The note editor puts them into the note's document and
// uploads them: they have no row in the attachments table. If storing fails, the files written so far are removed.

export interface NoteMediaFile {
  /** The id by which the note's document refers to the file. */
  id: string;
  attachmentIdSeed: string;
  fileName: string;
  thumbName?: string | null;
  /** Plain paths, without "file://". */
  photoFile: string;
  thumbFile: string | null;
  width: number | null;
  height: number | null;
  durationMs?: number | null;
  fileSize: number | null;
  thumbSize: number | null;
  mimeType: string;
  originalName?: string;
}

const sizeOf = async (path: string) => (await device().utils.fsFileSize(path)) ?? 0;

/** Runs the work, and deletes the files at `paths` when it fails. */
async function orRemove<T>(paths: string[], work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    for (const path of paths) await device().utils.fsDeleteFile(path);
    throw error;
  }
}

export async function commitNoteImageCapture(
  { capturedPath }: { capturedPath: string },
  { attachmentId: id, attachmentIdSeed } = mintNoteAttachmentId(),
): Promise<NoteMediaFile> {
  await ensureAttachmentDirs();
  const name = pictureName(id);
  const [source, photoFile, thumbFile] = [pendingPath(name), photoPath(name), thumbPath(name)];
  await moveFile(capturedPath, source, `[attachmentStorage] failed to move note image into _pending: ${capturedPath}`);
  return orRemove([source, photoFile, thumbFile, originThumbPath(name)], async () => {
    const { fileName, thumbName, width, height, fileSize, mimeType } = await compressFromPending(id);
    await device().utils.fsDeleteFile(source);
    const made = { fileName, thumbName, width, height, fileSize, mimeType, thumbSize: await sizeOf(thumbFile) };
    return { id, attachmentIdSeed, photoFile, thumbFile, ...made };
  });
}

export async function commitNoteFile(
  file: { srcPath: string; originalName?: string | null; mimeType?: string | null },
  { attachmentId: id, attachmentIdSeed } = mintNoteAttachmentId(),
): Promise<NoteMediaFile> {
  const { srcPath, originalName, mimeType } = file;
  await ensureAttachmentDirs();
  const fileSize = await sizeOf(srcPath);
  checkFileSize(fileSize);
  const fileName = storedFileName(id, originalName, srcPath);
  const photoFile = photoPath(fileName);
  const failure = `[attachmentStorage] failed to move pasted note file into attachments: ${srcPath}`;
  await moveFile(srcPath, photoFile, failure);
  return {
    id,
    attachmentIdSeed,
    fileName,
    thumbName: null,
    photoFile,
    thumbFile: null,
    width: null,
    height: null,
    fileSize,
    thumbSize: null,
    mimeType: mimeType || UNKNOWN_MIME,
    originalName: originalName || fileName,
  };
}

export interface CapturedNoteVideo {
  capturedPath: string;
  posterPath?: string | null;
  durationMs?: number | null;
  width?: number | null;
  height?: number | null;
  /** Epoch milliseconds. */
  recordedAt?: number | null;
}

/** Uses the poster that the camera has made. If there is none, makes one and also reads the video's size and length. */
async function posterFor(id: string, take: CapturedNoteVideo) {
  const { posterPath, durationMs = null, width = null, height = null } = take;
  const { fsMoveFile, fsDeleteFile } = device().utils;
  const thumbFile = noteVideoPosterPath(id);
  if (posterPath) {
    if (await fsMoveFile(posterPath, thumbFile)) return { thumbFile, durationMs, width, height };
    await fsDeleteFile(posterPath);
  }
  const info = await makeVideoPoster(videoFinalPath(id), thumbFile);
  if (!info) throw new Error('the take could not be read');
  return info === NO_POSTER ? { thumbFile: null, durationMs, width, height } : { thumbFile, ...info };
}

export async function commitNoteVideo(
  take: CapturedNoteVideo,
  { attachmentId: id, attachmentIdSeed } = mintNoteAttachmentId(),
): Promise<NoteMediaFile> {
  const { capturedPath, recordedAt } = take;
  await ensureAttachmentDirs();
  const fileSize = await sizeOf(capturedPath);
  checkFileSize(fileSize);
  const [photoFile, thumbFile] = [videoFinalPath(id), noteVideoPosterPath(id)];
  const failure = `[attachmentStorage] failed to move a note's take into attachments: ${capturedPath}`;
  await moveFile(capturedPath, photoFile, failure);
  try {
    return {
      id,
      attachmentIdSeed,
      fileName: videoName(id),
      photoFile,
      ...(await posterFor(id, take)),
      fileSize,
      thumbSize: await sizeOf(thumbFile),
      mimeType: VIDEO_MIME,
      originalName: videoFileName(recordedAt == null ? null : new Date(recordedAt)),
    };
  } catch (error) {
    await device().utils.fsMoveFile(photoFile, capturedPath);
    throw error;
  }
}

export interface CopiedFile {
  path: string;
  kind: NoteUpload['kind'];
  originalName?: string | null;
  mimeType?: string | null;
  /** Epoch milliseconds. */
  recordedAt?: number | null;
}

/** Stores a copy of a file for a note. The original stays where it is. */
export async function commitNoteCopy(file: CopiedFile, own?: MintedNoteId): Promise<NoteMediaFile> {
  const { path, kind, originalName, mimeType, recordedAt } = file;
  const { fsCopyFile, fsExists, fsDeleteFile } = device().utils;
  await ensureAttachmentDirs();
  const copy = pendingPath(storedFileName(newId(), path));
  if (!(await fsCopyFile(path, copy)))
    throw Object.assign(new Error(`[attachmentStorage] could not copy ${path}`), {
      code: (await fsExists(path)) ? NO_ROOM : undefined,
    });
  try {
    if (kind === 'image') return await commitNoteImageCapture({ capturedPath: copy }, own);
    if (kind === 'video') return await commitNoteVideo({ capturedPath: copy, recordedAt }, own);
    const media = await commitNoteFile({ srcPath: copy, originalName, mimeType }, own);
    // Lets the file open on this phone without a download. If this fails, nothing is lost: the file itself is stored.
    seedCacheFromLocalFile(media.id, media.photoFile, extractExtension(media.fileName)).catch(() => {});
    return media;
  } catch (error) {
    await fsDeleteFile(copy);
    throw error;
  }
}

export async function pickAndCommitNoteGalleryImage(): Promise<NoteMediaFile | null> {
  const photo = await pickPhotoFile();
  return photo && commitNoteMedium(photo);
}

/** Stores a picked or pasted file for a note. Only a photo gets a `thumbFile`. */
export async function commitNoteMedium(medium: ClipboardMediaItem): Promise<NoteMediaFile> {
  const { path, originalName, mimeType, sizeBytes } = medium;
  if (!(await becomesPhoto(medium))) return commitNoteFile({ srcPath: path, originalName, mimeType });
  checkFileSize(sizeBytes);
  return commitNoteImageCapture({ capturedPath: path });
}

export interface PickedNoteFiles {
  items: ClipboardMediaItem[];
  /** How many files were over the size limit. */
  tooLarge: number;
  /** How many files could not be used or copied. */
  failed: number;
}

/** Image types that a note shows as pictures. Everything else is shown as a file. */
const PICTURE_TYPES = new Set(['image/jpeg', 'image/jpg', 'image/png', 'image/heic', 'image/heif', 'image/webp']);

export async function pickNoteFiles(): Promise<PickedNoteFiles> {
  const entries = await pickDocuments({ multiple: true });
  await ensureAttachmentDirs();
  const usable = entries.filter(({ uri, error }) => uri && !error);
  const accepted = usable.filter(({ size }) => !isTooLarge(size));
  const picked: PickedNoteFiles = {
    items: [],
    tooLarge: usable.length - accepted.length,
    failed: entries.length - usable.length,
  };
  if (!accepted.length) return picked;

  const copies = await device().pickers.keepLocalCopies(
    accepted.map(({ uri, name }) => ({ uri: uri!, fileName: storedFileName(newId(), name) })),
  );
  accepted.forEach(({ name, type, size }, index) => {
    const copy = copies[index];
    if (copy?.status !== 'success' || !copy.localUri) {
      picked.failed++;
      return;
    }
    picked.items.push({
      path: posixPath(copy.localUri),
      mimeType: type || UNKNOWN_MIME,
      originalName: name || null,
      sizeBytes: size || 0,
      isImage: PICTURE_TYPES.has(type?.toLowerCase() ?? ''),
    });
  });
  return picked;
}
