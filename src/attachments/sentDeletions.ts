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

// A deletion waits in the attachment's row until the service has confirmed it: until then others see the file, and it
// counts against the storage.

const TAG = '[AttachmentDeletions]';

let running = Promise.resolve();
let next: Promise<void> | null = null;
/** How many have run out since a deletion got through. A try before its time does not make the next one longer. */
let waits = 0;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Whether a deletion may get through another time. */
export function mayPass(error: unknown): boolean {
  const status = refusalStatus(error);
  return status === undefined || status === 401 || isPassing(status) || isEmailGateRefusal(error);
}

/** False when the service has yet to hear of it. */
async function deleteRemoteIfConfirmed({ id, taskId, remoteUrl }: Attachment): Promise<boolean> {
  try {
    await deleteRemoteAttachment(taskId, remoteUrl!);
  } catch (error) {
    console.info(`${TAG} ${id} refused:`, error);
    const rejected = attachmentWriteReject(error);
    if (rejected) {
      // It stays for everybody, so it comes back here, be it with a later right. A deleted row would keep the listing from
      // bringing it.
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

/** Tells the service of every deletion that it has not confirmed. Never fails; what does not get through is tried again. */
export function sendDeletions(): Promise<void> {
  next ??= running.then(() => {
    next = null;
    running = sendAll().catch((error) => console.warn(`${TAG} not sent`, error));
    return running;
  });
  return next;
}
