import { isPhoto, isVideo } from '../db/attachmentKinds';
import type { Attachment } from '../db/records';
import { NO_ANSWER } from '../lib/inTime';
import { ApiError, refusalStatus } from '../sync/apiError';
import { durationMsOf, imageDimensionsOf } from './mediaFacts';
import { storageRefusalKind } from './storageQuota';

/** The waits between the attempts of one upload; the last one repeats. */
export const RETRY_AFTER_MS = [30_000, 120_000, 600_000, 1_800_000];
/** Attempts that fail for lack of a connection do not count. */
export const MAX_ATTEMPTS = 5;

const CONNECTION_FAILED = /network request (failed|timed out)/i;
/** Temporary refusals: the task has not been pushed yet, or the uploaded file is not yet seen in the storage. */
const NOT_THERE_YET = /task not found|file not uploaded/i;

/** Whether the failure is temporary, so that the same request may succeed later. */
export const isPassing = (status: number) => status === 408 || status === 429 || status >= 500;

/** When to retry a failed upload: "offline" means once there is a connection, "later" after a wait, null never. */
export function uploadRetryFor(error: unknown): 'offline' | 'later' | null {
  if (typeof error !== 'object' || !error || storageRefusalKind(error)) return null;
  const { code, status, message } = error as { code?: unknown; status?: unknown; message?: unknown };
  // The device could not read the file just now. These attempts count, as it may never be able to.
  if (code === NO_ANSWER) return 'later';
  if (error instanceof ApiError) {
    if (isPassing(error.status) || error.status === 404) return 'later';
    return error.status === 400 && NOT_THERE_YET.test(error.message) ? 'later' : null;
  }
  // The file storage answers 403 when a presigned URL has expired.
  if (typeof status === 'number') return isPassing(status) || status === 403 ? 'later' : null;
  return CONNECTION_FAILED.test(String(message)) ? 'offline' : null;
}

/** Whether the request never reached the service: either there was no connection, or only a gateway answered. */
export function isUnreached(error: unknown): boolean {
  const retry = uploadRetryFor(error);
  const isOfGateway = error instanceof ApiError && refusalStatus(error) === undefined;
  return retry === 'offline' || (retry === 'later' && isOfGateway);
}

/** The file name under which a photo or video is uploaded. */
export function wireFileName({ kind, originalName, fileName }: Attachment): string {
  return (isVideo({ kind }) && originalName) || fileName || '';
}

export function videoUploadMeta(attachment: Attachment): { width?: number; height?: number; durationMs?: number } {
  if (!isVideo(attachment)) return {};
  const durationMs = durationMsOf(attachment);
  return { ...imageDimensionsOf(attachment), ...(durationMs && { durationMs }) };
}

export const uploadMimeType = (attachment: Attachment): string =>
  attachment.mimeType || (isPhoto(attachment) ? 'image/jpeg' : 'application/octet-stream');
