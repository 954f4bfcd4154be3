import { device } from '../platform/device';
import { baseUrl, ensureFreshAccessToken } from '../sync/apiClient';
import { AuthManager } from '../sync/authManager';
import { FileCache } from './fileCache';

// The service sends its avatars only with an access token, so each is downloaded once and drawn from its local file.

/** 25 MiB. */
const BUDGET_BYTES = 26_214_400;
const FNV_OFFSET = 2_166_136_261;
const FNV_PRIME = 16_777_619;

const cache = new FileCache(['avatars'], BUDGET_BYTES);

function hash(text: string, start: number, factor: number): string {
  let h = start;
  for (let i = 0; i < text.length; i++) h = Math.imul(h ^ text.charCodeAt(i), factor);
  return (h >>> 0).toString(16).padStart(8, '0');
}

/** Joins two 32-bit hashes, so that two avatars practically never get the same file name. */
export const avatarKey = (path: string): string =>
  hash(path, FNV_OFFSET, FNV_PRIME) + hash(path, FNV_PRIME, FNV_OFFSET);

/** The service names its own avatars by a path. Any other URL can be drawn as it is. */
const isOnService = (url: string) => url.startsWith('/');

async function download(url: string, file: string): Promise<boolean> {
  const address = baseUrl().replace(/\/api\/v1$/, '') + url;
  const { fsDownloadFile } = device().utils;
  const token = await AuthManager.getAccessToken();
  if (!token) return false;
  if (await fsDownloadFile(address, file, token)) return true;
  const renewed = await ensureFreshAccessToken().catch(() => null);
  return !!renewed && renewed !== token && fsDownloadFile(address, file, renewed);
}

/** A URI that can be drawn for the avatar, or null. */
export async function resolveAvatarUri(url: string | null | undefined): Promise<string | null> {
  if (!url) return null;
  return isOnService(url) ? cache.findOrFetch(avatarKey(url), 'img', (file) => download(url, file)) : url;
}

/** Call when an avatar was replaced or removed. */
export async function invalidateAvatar(url: string | null | undefined): Promise<void> {
  if (url && isOnService(url)) await cache.forget(avatarKey(url));
}

/** Call on sign-out. Never fails. */
export async function clearAvatarCache(): Promise<void> {
  await cache.clear().catch((error) => console.warn('[attachments] avatars not removed', error));
}
