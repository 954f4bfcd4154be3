import { fileUri } from '../attachments/attachmentFiles';
import {
  attachmentWriteReject,
  confirmNoteUpload,
  deleteNoteAttachment,
  isNoteNotYetSynced,
  type NoteConfirmResult,
  putFileToUrl,
  requestNoteUploadUrl,
  type UploadGrant,
} from '../attachments/attachmentsApi';
import { durationMsOf, imageDimensionsOf } from '../attachments/mediaFacts';
import { storageRefusalKind } from '../attachments/storageQuota';
import { AuthManager } from '../sync/authManager';

export interface NoteUploadRequest {
  attachmentId: string;
  attachmentIdSeed: string;
  noteId: string;
  photoFile: string;
  /** A preview of the photo or video; null for other files. */
  thumbFile?: string | null;
  mimeType: string;
  photoSize: number;
  thumbSize?: number | null;
  fileName: string;
  width?: number | null;
  height?: number | null;
  durationMs?: number | null;
}

/** Waits between attempts to confirm an upload, since the note itself may still be on its way to the service. */
const NOTE_CONFIRM_BACKOFF_MS = [200, 400, 800, 1600, 2500, 4000];

const running = new Map<string, AbortController>();

const aborted = () => Object.assign(new Error('Aborted'), { name: 'AbortError' });

export function cancelNoteImageUpload(attachmentId: string): void {
  running.get(attachmentId)?.abort();
  running.delete(attachmentId);
}

/** Whether the service has refused the upload, so that trying again would fail in the same way. */
export function isTerminalNoteUploadFailure(error: unknown): boolean {
  const { name, status, bytesUploaded } = (error ?? {}) as { name?: string; status?: unknown; bytesUploaded?: boolean };
  if (!error || name === 'AbortError') return false;
  if (attachmentWriteReject(error) || storageRefusalKind(error)) return true;
  if (bytesUploaded || typeof status !== 'number') return false;
  return status >= 400 && status < 500 && ![401, 403, 429].includes(status);
}

async function announce(request: NoteUploadRequest): Promise<UploadGrant> {
  const { attachmentId, noteId, attachmentIdSeed, fileName, mimeType, photoSize, thumbFile, thumbSize } = request;
  const thumbnail = thumbFile && thumbSize ? { thumbnailMimeType: 'image/jpeg', thumbnailSizeBytes: thumbSize } : null;
  let grant: UploadGrant;
  try {
    grant = await requestNoteUploadUrl({
      ...{ noteId, attachmentId, attachmentIdSeed, fileName, mimeType, sizeBytes: photoSize },
      ...thumbnail,
      ...imageDimensionsOf(request),
      durationMs: durationMsOf(request),
    });
  } catch (error) {
    if ((error as { code?: string }).code === 'ATTACHMENT_ID_MISMATCH') {
      console.error(
        `[NoteImageUploader] ATTACHMENT_ID_MISMATCH: the server doesn't derive ${attachmentId} from its seed`,
      );
    }
    throw error;
  }
  if (grant.attachmentId?.toLowerCase() !== attachmentId.toLowerCase()) {
    console.warn(`[NoteImageUploader] server didn't use attachmentId ${attachmentId}; not uploading`);
    throw new Error('Server did not use the client attachment id');
  }
  return grant;
}

async function putFiles(request: NoteUploadRequest, grant: UploadGrant, signal: AbortSignal): Promise<void> {
  const { thumbFile, photoFile, mimeType, attachmentId } = request;
  const thumbnail =
    thumbFile && grant.thumbnailUploadUrl
      ? putFileToUrl({ url: grant.thumbnailUploadUrl, fileUri: fileUri(thumbFile), contentType: 'image/jpeg', signal })
      : null;
  await Promise.all([
    putFileToUrl({ url: grant.uploadUrl, fileUri: fileUri(photoFile), contentType: mimeType, signal }),
    thumbnail?.catch((error) =>
      console.warn(`[NoteImageUploader] thumb PUT failed for ${attachmentId}; proceeding`, error),
    ),
  ]);
}

/** Resolves after `ms`, or at once when the upload is cancelled. */
const wait = (ms: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms);
    signal.addEventListener('abort', () => {
      clearTimeout(timer);
      resolve();
    });
  });

async function confirm(attachmentId: string, signal: AbortSignal): Promise<NoteConfirmResult> {
  for (let attempt = 0; ; attempt++) {
    if (signal.aborted) throw aborted();
    try {
      return await confirmNoteUpload(attachmentId);
    } catch (error) {
      if (!isNoteNotYetSynced(error) || attempt === NOTE_CONFIRM_BACKOFF_MS.length) throw error;
      await wait(NOTE_CONFIRM_BACKOFF_MS[attempt], signal);
    }
  }
}

/** Uploads one attachment; callers retry after a failure. */
export async function uploadNoteImage(request: NoteUploadRequest): Promise<NoteConfirmResult> {
  const { attachmentId, noteId } = request;
  if (!(await AuthManager.isAuthenticated())) throw new Error('Not authenticated');
  cancelNoteImageUpload(attachmentId);
  const handle = new AbortController();
  running.set(attachmentId, handle);
  try {
    const grant = await announce(request);
    try {
      if (handle.signal.aborted) throw aborted();
      await putFiles(request, grant, handle.signal);
      return await confirm(grant.attachmentId, handle.signal).catch((error) => {
        throw Object.assign(error, { bytesUploaded: true });
      });
    } catch (error) {
      if (isTerminalNoteUploadFailure(error)) {
        deleteNoteAttachment(noteId, attachmentId).catch((failure) =>
          console.info(`[NoteImageUploader] dropping ${attachmentId} swallowed: ${failure?.message}`),
        );
      }
      throw error;
    }
  } finally {
    if (running.get(attachmentId) === handle) running.delete(attachmentId);
  }
}
