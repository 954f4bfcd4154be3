import {
  DELETED_EVERYWHERE,
  hardDeleteAttachment,
  isTaskDeleted,
  loadUnsentDeletions,
  setAttachmentUploadStatus,
} from '../db/attachmentRows';
import type { Attachment } from '../db/records';
import { refusalStatus } from '../sync/apiError';
import { AuthManager } from '../sync/authManager';
import { isEmailGated, isEmailGateRefusal } from '../sync/emailGate';
import { ensureRemoteAttachmentsListed } from './attachmentFetcher';
import { attachmentWriteReject, deleteRemoteAttachment } from './attachmentsApi';
import { notifyWriteRejected } from './uploadNotices';
import { isPassing, RETRY_AFTER_MS } from './uploadRules';

// A deletion waits in the attachment's row until the service has confirmed it. Until then other people see the file,
// and it counts towards the account's storage.

const TAG = '[AttachmentDeletions]';

let running = Promise.resolve();
let next: Promise<void> | null = null;
/** How often the retry timer has run out since a deletion last got through. Each time makes the next wait longer. */
let waits = 0;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Whether a failed request about a file may succeed at a later try. */
export function mayPass(error: unknown): boolean {
  const status = refusalStatus(error);
  return status === undefined || status === 401 || isPassing(status) || isEmailGateRefusal(error);
}

/** Sends one deletion. False when it has to be sent again. */
async function deleteRemoteIfConfirmed({ id, taskId, remoteUrl }: Attachment): Promise<boolean> {
  try {
    await deleteRemoteAttachment(taskId, remoteUrl!);
  } catch (error) {
    console.info(`${TAG} ${id} refused:`, error);
    const rejected = attachmentWriteReject(error);
    if (rejected) {
      // The user has no right to delete this file, so a listing has to bring it back to this phone. A listing never
      // restores a row that is marked as deleted, so the row is removed first.
      await hardDeleteAttachment(id);
      if (await isTaskDeleted(taskId)) return true;
      notifyWriteRejected(rejected);
      await ensureRemoteAttachmentsListed(taskId);
      return true;
    }
    if (mayPass(error)) return false;
  }
  await setAttachmentUploadStatus({ id, uploadStatus: DELETED_EVERYWHERE });
  return true;
}

async function sendAll(): Promise<void> {
  clearTimeout(retryTimer);
  const waiting = await loadUnsentDeletions();
  if (!waiting.length || isEmailGated() || !(await AuthManager.isAuthenticated().catch(() => false))) return;
  for (const row of waiting) {
    if (await deleteRemoteIfConfirmed(row)) {
      waits = 0;
      continue;
    }
    retryTimer = setTimeout(
      () => {
        waits++;
        void sendDeletions();
      },
      RETRY_AFTER_MS[Math.min(waits, RETRY_AFTER_MS.length - 1)],
    );
    return;
  }
}

/** Sends the service every deletion that it has not confirmed. Never fails, but retries what does not get through. */
export function sendDeletions(): Promise<void> {
  next ??= running.then(() => {
    next = null;
    running = sendAll().catch((error) => console.warn(`${TAG} not sent`, error));
    return running;
  });
  return next;
}
