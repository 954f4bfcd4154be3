import type { Attachment } from './records';

export const PHOTO = 'image';
export const VIDEO = 'video';
export const FILE = 'file';

type Kinded = Pick<Attachment, 'kind'> | null | undefined;

export function attachmentKindOf(mimeType: unknown): typeof PHOTO | typeof VIDEO | typeof FILE {
  const type = typeof mimeType === 'string' ? mimeType.toLowerCase() : '';
  if (type.startsWith('image/')) return PHOTO;
  return type.startsWith('video/') ? VIDEO : FILE;
}

/** A row without a kind is a photo: it dates from before there were other attachments. */
export function isPhoto(attachment: Kinded): boolean {
  return !!attachment && (attachment.kind ?? PHOTO) === PHOTO;
}

export function isVideo(attachment: Kinded): boolean {
  return attachment?.kind === VIDEO;
}

export function isFile(attachment: Kinded): boolean {
  return !!attachment && !isPhoto(attachment) && !isVideo(attachment);
}
