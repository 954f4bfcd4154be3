import { loadAttachmentsOfDeletedTasks } from '../db/attachmentOwners';
import { getAttachmentById, hardDeleteAttachment, softDeleteAttachment } from '../db/attachmentRows';
import { whenStill } from '../lib/idle';
import { getState, getStore } from '../store/access';
import { findLiveTask } from '../store/rowReveal';
import { AuthManager } from '../sync/authManager';
import { forgetCachedAttachment } from './attachmentCache';
import { evictUrlCache } from './attachmentFetcher';
import { deleteAttachmentFiles } from './attachmentFiles';
import { forgetAttachment } from './attachmentsSlice';
import { cancel, recoverPendingUploads, retryOfflineUploads } from './attachmentUploader';
import { noteDeletedEarly } from './ownRun';
import { removeFromPhone } from './removeFromPhone';
import { sendDeletions } from './sentDeletions';

// Removes attachments for good once their deletion can no longer be undone: single ones, and those of deleted tasks.

async function sendAndUseRoom(): Promise<void> {
  await sendDeletions();
  // An upload may have been refused because the service still counted the deleted files.
  retryOfflineUploads({ waitedMs: 0 });
}

export async function deleteForGood(id: string, { isDraft = false } = {}): Promise<void> {
  cancel(id);
  const row = await getAttachmentById(id);
  if (!row) noteDeletedEarly(id);
  if (!row || row.deletedAt) return;
  await softDeleteAttachment(id);
  getStore()?.dispatch(forgetAttachment(row));
  await deleteAttachmentFiles(row);
  await forgetCachedAttachment(row.remoteUrl);
  // The row of a task's attachment stays as a tombstone: it holds the deletion until the service has accepted it, and
  // keeps a listing from bringing the attachment back.
  if (isDraft && !row.remoteUrl) await hardDeleteAttachment(id);
  if (row.remoteUrl) evictUrlCache(row.remoteUrl);
  void sendAndUseRoom();
}

const undoable = new Set<string>();
const SETTLE_WITHIN_MS = 2000;

/** Keeps the files of deleted tasks as long as the user can undo the delete. The returned function ends that. */
export function keepFilesOf(taskIds: readonly string[]): () => void {
  for (const id of taskIds) undoable.add(id);
  return () => {
    for (const id of taskIds) undoable.delete(id);
    // The clean-up is slow, as it checks every file. So it waits until animations have ended, such as that of an undo.
    whenStill(() => void settleDeletedTasks(), { within: SETTLE_WITHIN_MS });
  };
}

/** Like the service, phones keep files of deleted tasks for 30 days: a phone that was offline may bring a task back. */
const KEPT_FOR_MS = 30 * 86_400_000;

/**
 * Removes the files of deleted tasks from this phone once the service has accepted the delete. If the task was deleted
 * on another phone, they are removed at the next start. Files that only this phone has are kept for `KEPT_FOR_MS`, as
 * another phone may bring the task back. Without an account that cannot happen, so they are removed at once.
 */
async function settle(isStart: boolean): Promise<void> {
  const left = await loadAttachmentsOfDeletedTasks();
  if (!left.length) return;
  const isSignedIn = await AuthManager.isAuthenticated();
  for (const { taskDeletedAt, deletedHere, isUnsent, ...row } of left) {
    if (undoable.has(row.taskId) || findLiveTask(getState(), row.taskId)) continue;
    if (!isSignedIn && deletedHere) {
      await deleteForGood(row.id);
      continue;
    }
    const isElsewhere = row.uploadStatus === 'confirmed' || row.uploadStatus === 'remote';
    const isOver = isElsewhere || Date.parse(taskDeletedAt) < Date.now() - KEPT_FOR_MS;
    if (isOver && (deletedHere ? !isUnsent : isStart)) await removeFromPhone(row);
  }
}

/** Removes the files of deleted tasks that need not be kept any longer. Never fails. */
export async function settleDeletedTasks({ isStart = false } = {}): Promise<void> {
  await settle(isStart).catch((error) => console.warn('[attachments] files of deleted tasks not removed', error));
}

/** Call after a sync: the connection is known to work, and tasks may have been deleted or restored. */
export function followSync(): void {
  retryOfflineUploads();
  void recoverPendingUploads({ onlyNew: true });
  void settleDeletedTasks().then(sendDeletions);
}

/** Call before a sign-out. Makes every deletion final and tries to send them all to the service. */
export async function finishDeletions(): Promise<void> {
  undoable.clear();
  for (const id of Object.keys(getState().attachments.held)) await deleteForGood(id);
  await settleDeletedTasks();
  await sendDeletions();
}
