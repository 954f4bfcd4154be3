import { PHOTO } from '../db/attachmentKinds';
import { getAttachmentById, isTaskUnsent, loadSharedAttachments, upsertRemoteAttachment } from '../db/attachmentRows';
import type { Attachment } from '../db/records';
import { isFirstUploadDue } from '../db/syncMeta';
import type { TolvoStore } from '../store/state';
import { statusOf } from '../sync/apiError';
import { AuthManager } from '../sync/authManager';
import { ensureCachedAttachment, getCachedAttachmentUri } from './attachmentCache';
import { getDownloadUrls, isAttachmentDeleted, listRemoteAttachments, type RemoteAttachment } from './attachmentsApi';
import { insertAttachment, selectAttachmentsForTask, setAttachmentUploadFields } from './attachmentsSlice';
import { removeFromPhone } from './removeFromPhone';

// Copies attachments from other devices into the database and the store, and fetches download URLs for their files.

const TAG = '[AttachmentFetcher]';
/** How long to use a URL that comes without an expiry time. */
const URL_LIFETIME_MS = 600_000;
/** A URL is no longer used in the last minute before it expires. */
const URL_MARGIN_MS = 60_000;
const GONE_MS = 300_000;
const RATE_PAUSE_MS = 10_000;

interface FileUrls {
  fetchedAt: number;
  downloadUrl: string;
  thumbnailUrl: string | null;
  expiresAt: number | null;
}

/** Keyed by the service's attachment id. A sign-out replaces the whole object, so that late answers are dropped. */
const newMemory = () => ({
  urls: new Map<string, FileUrls>(),
  requests: new Map<string, Promise<FileUrls>>(),
  goneUntil: new Map<string, number>(),
});

let store: TolvoStore | null = null;
let memory = newMemory();
const listings = new Map<string, Promise<boolean>>();
let lastListing: Promise<unknown> = Promise.resolve();
let pausedUntil = 0;

export function bindAttachmentFetcher(boundStore: TolvoStore): void {
  store = boundStore;
}

// Download URLs

function isGone(remoteId: string): boolean {
  const until = memory.goneUntil.get(remoteId) ?? 0;
  if (until > Date.now()) return true;
  memory.goneUntil.delete(remoteId);
  return false;
}

function isFresh({ fetchedAt, expiresAt }: FileUrls): boolean {
  const lifetime = expiresAt === null ? URL_LIFETIME_MS : Math.max(0, expiresAt - URL_MARGIN_MS - fetchedAt);
  return Date.now() - fetchedAt < lifetime;
}

async function fetchUrls(taskId: string, remoteId: string): Promise<FileUrls> {
  const { urls } = memory;
  const { downloadUrl, thumbnailUrl = null, expiresAt } = await getDownloadUrls(taskId, remoteId);
  const expiry = Date.parse(expiresAt ?? '');
  const found = { fetchedAt: Date.now(), downloadUrl, thumbnailUrl, expiresAt: Number.isNaN(expiry) ? null : expiry };
  urls.set(remoteId, found);
  return found;
}

/** Concurrent calls for the same attachment share one request. */
function fetchDownloadUrlsDeduped(taskId: string, remoteId: string): Promise<FileUrls> {
  const { requests } = memory;
  const request = requests.get(remoteId) ?? fetchUrls(taskId, remoteId).finally(() => requests.delete(remoteId));
  requests.set(remoteId, request);
  return request;
}

/** Null when the request fails. After a 404 the attachment counts as gone, and is not asked for again for a while. */
async function urlsOf(taskId: string, remoteId: string, what: string): Promise<FileUrls | null> {
  const { urls, goneUntil } = memory;
  const known = urls.get(remoteId);
  if (known && isFresh(known)) return known;
  try {
    return await fetchDownloadUrlsDeduped(taskId, remoteId);
  } catch (error) {
    if (statusOf(error) === 404) goneUntil.set(remoteId, Date.now() + GONE_MS);
    else console.warn(`${TAG} ${what} failed`, error);
    return null;
  }
}

type RemoteId = string | null | undefined;

export async function resolveRemoteThumbUrl(taskId: string, id: string, remoteId: RemoteId): Promise<string | null> {
  if (!remoteId || isGone(remoteId)) return null;
  return (await urlsOf(taskId, remoteId, `resolveRemoteThumbUrl(${id})`))?.thumbnailUrl ?? null;
}

const originalDownloadUrl = async (taskId: string, id: string, remoteId: string): Promise<string | null> =>
  (await urlsOf(taskId, remoteId, `original URL for ${id}`))?.downloadUrl ?? null;

const cachedFile = (remoteId: string) => getCachedAttachmentUri(remoteId).catch(() => null);

/** The full-size photo's address: the cached file, or the service's URL while the cache downloads it. */
export async function resolveRemoteOriginalUrl(taskId: string, id: string, remoteId: RemoteId): Promise<string | null> {
  if (!remoteId) return null;
  const cached = await cachedFile(remoteId);
  if (cached) return cached;
  if (isGone(remoteId)) return null;
  const url = await originalDownloadUrl(taskId, id, remoteId);
  if (url) void ensureCachedAttachment(remoteId, url);
  return url;
}

/** Videos are streamed from the service. `fresh` replaces the known URL, for a video that no longer loads from it. */
export async function resolveRemoteVideoUrl(
  taskId: string,
  id: string,
  remoteId: RemoteId,
  { fresh = false } = {},
): Promise<string | null> {
  if (!remoteId) return null;
  if (fresh) memory.urls.delete(remoteId);
  return isGone(remoteId) ? null : originalDownloadUrl(taskId, id, remoteId);
}

export interface FetchedFile {
  /** The file's "file://" URI, or null. */
  uri: string | null;
  /** True when the service no longer has the file. */
  gone: boolean;
}

export async function fetchRemoteOriginalFile(
  taskId: string,
  id: string,
  remoteId: RemoteId,
  extension?: string | null,
): Promise<FetchedFile> {
  if (!remoteId) return { uri: null, gone: true };
  const cached = await cachedFile(remoteId);
  if (cached) return { uri: cached, gone: false };
  if (isGone(remoteId)) return { uri: null, gone: true };
  const url = await originalDownloadUrl(taskId, id, remoteId);
  if (!url) return { uri: null, gone: isGone(remoteId) };
  return { uri: await ensureCachedAttachment(remoteId, url, extension), gone: false };
}

export function evictUrlCache(remoteId: string): void {
  memory.urls.delete(remoteId);
  memory.goneUntil.delete(remoteId);
}

/** Call on sign-out. Requests that are still running will not store their answers. */
export function clearTaskUrlCache(): void {
  memory = newMemory();
}

// Listings

/** Copies an attachment's database row into the store, after the service has listed the attachment. */
async function reflect(taskId: string, rowId: string, listed: RemoteAttachment): Promise<void> {
  const row = await getAttachmentById(rowId);
  if (!store || !row) return;
  const { deletedAt: _, ...stored } = row;
  const record = { ...stored, kind: row.kind || PHOTO, remoteUrl: row.remoteUrl || listed.id };
  if (!selectAttachmentsForTask(store.getState(), taskId).some(({ id }) => id === rowId)) {
    store.dispatch(insertAttachment(record));
    return;
  }
  const { remoteUrl, kind, sortOrder, width = null, height = null, durationMs = null } = record;
  const hasRemoteThumbnail = listed.hasThumbnail ? 1 : 0;
  const fields = { hasRemoteThumbnail, remoteUrl, kind, sortOrder, width, height, durationMs };
  store.dispatch(setAttachmentUploadFields({ taskId, id: rowId, fields }));
}

/** Asks the service: a file may also be missing from its listing because a backup was not fully restored. */
const isDeletedElsewhere = ({ taskId, remoteUrl }: Attachment): Promise<boolean> =>
  getDownloadUrls(taskId, remoteUrl!).then(() => false, isAttachmentDeleted);

async function takeListing(taskId: string): Promise<void> {
  const own = memory;
  // `shared` is loaded before the listing. Otherwise an upload confirmed during the request would be in `shared` but
  // not in the listing, and would look like a deleted file.
  const shared = await loadSharedAttachments(taskId);
  const listed = await listRemoteAttachments(taskId);
  for (const [sortOrder, attachment] of listed.entries()) {
    if (own !== memory) return;
    // Forgets an earlier 404: members of a shared list get one while the list is deleted, but an undo can restore it.
    memory.goneUntil.delete(attachment.id);
    const { width = null, height = null, durationMs = null } = attachment;
    const rowId = await upsertRemoteAttachment({ ...attachment, taskId, sortOrder, width, height, durationMs });
    if (rowId && own === memory) await reflect(taskId, rowId, attachment);
  }
  const ids = new Set(listed.map(({ id }) => id));
  for (const row of shared)
    if (!ids.has(row.remoteUrl!) && (await isDeletedElsewhere(row)) && own === memory) await removeFromPhone(row);
}

function noteRateLimited(): void {
  if (pausedUntil <= Date.now()) console.warn(`${TAG} server returned 429; pausing list queue for ${RATE_PAUSE_MS}ms`);
  pausedUntil = Date.now() + RATE_PAUSE_MS;
}

/** Whether the service can know the task: the user is signed in, and the task has been pushed. */
async function isKnownToService(taskId: string): Promise<boolean> {
  return (await AuthManager.isAuthenticated()) && !(await isFirstUploadDue()) && !(await isTaskUnsent(taskId));
}

async function listTask(taskId: string): Promise<boolean> {
  try {
    for (let wait = pausedUntil - Date.now(); wait > 0; wait = pausedUntil - Date.now())
      await new Promise<void>((resolve) => setTimeout(resolve, wait));
    if (!(await isKnownToService(taskId))) return false;
    await takeListing(taskId);
    return true;
  } catch (error) {
    const status = statusOf(error);
    if (status === 429) noteRateLimited();
    else if (status !== 404) console.warn(`${TAG} listRemoteAttachments(${taskId}) failed`, error);
    return status === 404;
  }
}

/** Lists the task's attachments from the service, one task at a time. Resolves to whether the service has answered. */
export function ensureRemoteAttachmentsListed(taskId: string): Promise<boolean> {
  const running = listings.get(taskId);
  if (running) return running;
  const listing = lastListing.then(() => listTask(taskId)).finally(() => listings.delete(taskId));
  lastListing = listing;
  listings.set(taskId, listing);
  return listing;
}

/** Always begins a new listing of the task's attachments, as one already running may miss the latest changes. */
export async function listRemoteAttachmentsAnew(taskId: string): Promise<boolean> {
  await listings.get(taskId);
  return ensureRemoteAttachmentsListed(taskId);
}
