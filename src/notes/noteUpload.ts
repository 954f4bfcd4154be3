import { fileUri } from '../attachments/attachmentFiles';
import {
  attachmentWriteReject,
  confirmNoteUpload,
  deleteNoteAttachment,
  isNoteNotYetSynced,
  type NoteConfirmResult,
  requestNoteUploadUrl,
  type UploadGrant,
} from '../attachments/attachmentsApi';
import { durationMsOf, imageDimensionsOf } from '../attachments/mediaFacts';
import { storageRefusalKind } from '../attachments/storageQuota';
import { confirmWithBackoff, putFiles, throwIfAborted } from '../attachments/uploadSteps';
import { getState } from '../store/access';
import { findLiveNote } from '../store/rowReveal';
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

const running = new Map<string, AbortController>();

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

/** Uploads one attachment; callers retry after a failure. */
export async function uploadNoteImage(request: NoteUploadRequest): Promise<NoteConfirmResult> {
  const { attachmentId, noteId, photoFile, thumbFile, mimeType } = request;
  if (!(await AuthManager.isAuthenticated())) throw new Error('Not authenticated');
  cancelNoteImageUpload(attachmentId);
  const handle = new AbortController();
  running.set(attachmentId, handle);
  const { signal } = handle;
  try {
    const grant = await announce(request);
    try {
      throwIfAborted(signal);
      const thumbUri = thumbFile ? fileUri(thumbFile) : null;
      const thumbFailure = `[NoteImageUploader] thumb PUT failed for ${attachmentId}`;
      await putFiles(grant, { fileUri: fileUri(photoFile), mimeType, thumbUri, thumbFailure }, signal);
      // Gives up if the note was deleted meanwhile, since the photos of other notes may be waiting for this one.
      const isOnItsWay = (error: unknown) => isNoteNotYetSynced(error) && !!findLiveNote(getState(), noteId);
      return await confirmWithBackoff(() => confirmNoteUpload(grant.attachmentId), isOnItsWay, signal).catch(
        (error) => {
          throw Object.assign(error, { bytesUploaded: true });
        },
      );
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
