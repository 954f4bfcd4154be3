import { device } from '../platform/device';
import { posixPath } from './attachmentFiles';
import { FileCache } from './fileCache';

// Caches full-size files and posters that can be fetched again from the service. A key is the service's id of an
// attachment, or one that the note editor derives from it.

/** 200 MiB. */
const BUDGET_BYTES = 209_715_200;

const cache = new FileCache(['attachments', 'remote-cache'], BUDGET_BYTES);

const extensionFor = (extension: string | null | undefined): string =>
  /^\.?([a-z0-9]{1,8})$/.exec(extension?.toLowerCase() ?? '')?.[1] ?? 'jpg';

type Key = string | null | undefined;

/** The cached file's "file://" URI, or null. */
export const getCachedAttachmentUri = (key: Key): Promise<string | null> => cache.find(key ?? '');

/** Downloads the file unless it is cached. Null when it is not cached and cannot be downloaded. */
export async function ensureCachedAttachment(
  key: Key,
  url: string | null | undefined,
  extension?: string | null,
): Promise<string | null> {
  if (!url) return getCachedAttachmentUri(key);
  // No access token: a presigned URL is all that the download needs.
  return cache.findOrFetch(key ?? '', extensionFor(extension), (path) => device().utils.fsDownloadFile(url, path, ''));
}

/** Puts a copy of a local file into the cache, so that it is never downloaded. */
export async function seedCacheFromLocalFile(
  key: Key,
  localPath: string | null | undefined,
  extension?: string | null,
): Promise<string | null> {
  if (!localPath) return null;
  return cache.findOrFetch(key ?? '', extensionFor(extension), (path) =>
    device().utils.fsCopyFile(posixPath(localPath), path),
  );
}

/** Call when an attachment was deleted. Never fails. */
export async function forgetCachedAttachment(key: Key): Promise<void> {
  await cache.forget(key ?? '').catch((error) => console.warn('[attachments] cached file not deleted', error));
}

/** Call on sign-out. Never fails. */
export async function clearAttachmentCache(): Promise<void> {
  await cache.clear().catch((error) => console.warn('[attachments] cache not emptied', error));
}
