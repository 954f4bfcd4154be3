import type { Attachment } from '../db/records';
import { device } from '../platform/device';
import type { AttachmentRecord } from './attachmentsSlice';
import { VIDEO_EXTENSION } from './videoLimits';

// Paths of the attachment files. An update of the app may move the root folder, so it is read at every use.

export const MAX_ATTACHMENTS_PER_TASK = 5;
/** 50 MiB. */
export const MAX_FILE_SIZE_BYTES = 52_428_800;

const FILE_SCHEME = 'file://';

export function joinPath(...segments: string[]): string {
  const names = segments.map((segment) => segment.replace(/^\/+|\/+$/g, '')).filter(Boolean);
  return `/${names.join('/')}`;
}

export const getAttachmentsRoot = (): string => device().utils.fsAttachmentsRoot();

export const getPhotosDir = () => joinPath(getAttachmentsRoot(), 'attachments');
export const getThumbsDir = () => joinPath(getPhotosDir(), 'thumbs');
/** Thumbnails that keep the picture's proportions. */
export const getOriginThumbsDir = () => joinPath(getPhotosDir(), 'origin-thumbs');
/** Originals that have yet to be processed into the stored files. */
export const getPendingDir = () => joinPath(getPhotosDir(), '_pending');

export const photoPath = (name: string) => joinPath(getPhotosDir(), name);
export const thumbPath = (name: string) => joinPath(getThumbsDir(), name);
export const originThumbPath = (name: string) => joinPath(getOriginThumbsDir(), name);
export const pendingPath = (name: string) => joinPath(getPendingDir(), name);

/** The file name of a photo or video without its extension is the attachment's id. */
export const withoutExtension = (name: string) => (name.includes('.') ? name.slice(0, name.lastIndexOf('.')) : name);

export const pictureName = (id: string) => `${id}.jpg`;
export const videoName = (id: string) => `${id}.${VIDEO_EXTENSION}`;
export const videoPendingPath = (id: string) => pendingPath(videoName(id));
export const videoFinalPath = (id: string) => photoPath(videoName(id));
export const noteVideoPosterPath = (id: string) => originThumbPath(pictureName(id));

export function fileUri(path: string): string;
export function fileUri(path: string | null | undefined): string | null;
export function fileUri(path: string | null | undefined): string | null {
  if (!path) return null;
  return path.startsWith(FILE_SCHEME) ? path : FILE_SCHEME + path;
}

/** Turns a "file://" URI back into the plain path that the file functions take. */
export const posixPath = (uri: string) => (uri.startsWith(FILE_SCHEME) ? uri.slice(FILE_SCHEME.length) : uri);

export async function ensureAttachmentDirs(): Promise<void> {
  const { fsMkdirp } = device().utils;
  for (const dir of [getPhotosDir(), getThumbsDir(), getOriginThumbsDir(), getPendingDir()]) await fsMkdirp(dir);
}

/** Deletes every attachment file on this phone. Call it after the database rows have been deleted. */
export async function deleteAllAttachmentFiles(): Promise<void> {
  await device().utils.fsDeleteFile(getPhotosDir());
  await ensureAttachmentDirs();
}

export async function moveFile(from: string, to: string, failure: string): Promise<void> {
  if (!(await device().utils.fsMoveFile(from, to))) throw new Error(failure);
}

export const isTooLarge = (size: number | null | undefined): boolean => !!size && size > MAX_FILE_SIZE_BYTES;

/** Refuses a file that is too large to be attached; an unknown size passes. */
export function checkFileSize(size: number | null | undefined): void {
  if (!isTooLarge(size)) return;
  throw Object.assign(new Error('FILE_TOO_LARGE'), { code: 'FILE_TOO_LARGE', size, limit: MAX_FILE_SIZE_BYTES });
}

/** The extension under which a picked file is stored, or an empty string. */
export function extractExtension(name: string | null | undefined): string {
  return /\.([a-z0-9]{1,8})$/.exec(name?.toLowerCase() ?? '')?.[1] ?? '';
}

/** The name of a stored file: its id, with the extension of the first name that has one. */
export function storedFileName(id: string, ...names: Array<string | null | undefined>): string {
  const extension = names.map(extractExtension).find(Boolean);
  return extension ? `${id}.${extension}` : id;
}

type FileNames = Partial<Pick<Attachment, 'fileName' | 'thumbName' | 'originThumbName' | 'remoteThumbName'>>;

export interface AttachmentUris {
  photo: string | null;
  thumb: string | null;
  originThumb: string | null;
}

/** URIs for drawing an attachment, built from its record. Does not check whether the files exist. */
export function resolveAttachmentUris(
  attachment: FileNames & Pick<Partial<AttachmentRecord>, 'previewUri'>,
): AttachmentUris {
  const { fileName, thumbName, originThumbName, remoteThumbName, previewUri = null } = attachment;
  const originThumb = originThumbName ? fileUri(originThumbPath(originThumbName)) : null;
  const squareThumb = thumbName || remoteThumbName;
  return {
    photo: fileName ? fileUri(photoPath(fileName)) : previewUri,
    thumb: originThumb ?? (squareThumb ? fileUri(thumbPath(squareThumb)) : previewUri),
    originThumb,
  };
}

export async function deleteAttachmentFiles({ fileName, thumbName, originThumbName }: FileNames): Promise<void> {
  const { fsDeleteFile } = device().utils;
  if (fileName) await fsDeleteFile(photoPath(fileName));
  if (thumbName) await fsDeleteFile(thumbPath(thumbName));
  if (originThumbName) await fsDeleteFile(originThumbPath(originThumbName));
}
