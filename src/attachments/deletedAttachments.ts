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
import { removeFromPhone } from './removeFromPhone';
import { sendDeletions } from './sentDeletions';

// What goes for good once nobody can undo its deletion: single attachments, and all those of a deleted task.

async function sendAndUseRoom(): Promise<void> {
  await sendDeletions();
  // An upload may have been refused because the service still counted what was deleted.
  retryOfflineUploads({ waitedMs: 0 });
}

export async function deleteForGood(id: string, { isDraft = false } = {}): Promise<void> {
  cancel(id);
  const row = await getAttachmentById(id);
  if (!row || row.deletedAt) return;
  await softDeleteAttachment(id);
  getStore()?.dispatch(forgetAttachment(row));
  await deleteAttachmentFiles(row);
  await forgetCachedAttachment(row.remoteUrl);
  // A task's row stays: it holds what the service has yet to hear, and keeps a listing from bringing the attachment back.
  if (isDraft && !row.remoteUrl) await hardDeleteAttachment(id);
  if (row.remoteUrl) evictUrlCache(row.remoteUrl);
  void sendAndUseRoom();
}

const undoable = new Set<string>();
const SETTLE_WITHIN_MS = 2000;

/** Keeps the files of deleted tasks until the returned function is called: the delete is final then, or was undone. */
export function keepFilesOf(taskIds: readonly string[]): () => void {
  for (const id of taskIds) undoable.add(id);
  return () => {
    for (const id of taskIds) undoable.delete(id);
    // It looks at every file, and what the undo brings back is on its way to the screen.
    whenStill(() => void settleDeletedTasks(), { within: SETTLE_WITHIN_MS });
  };
}

/** As long as the service keeps the files of a deleted task: a phone that was offline may bring the task back. */
const KEPT_FOR_MS = 30 * 86_400_000;

/**
 * The files of deleted tasks leave this phone, where nobody sees them any more: those of tasks deleted here once the service
 * has accepted the delete, the others at a start. What only this phone has stays for as long as somebody's later edit can
 * bring the task back; without an account nobody's can.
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

/** Never fails. */
export async function settleDeletedTasks({ isStart = false } = {}): Promise<void> {
  await settle(isStart).catch((error) => console.warn('[attachments] files of deleted tasks not removed', error));
}

/** After a sync the connection is known to work, and tasks may have gone or come back. */
export function followSync(): void {
  retryOfflineUploads();
  void recoverPendingUploads({ onlyNew: true });
  void settleDeletedTasks().then(sendDeletions);
}

/** For who is about to leave: no undo can come any more, and the service hears of every deletion that gets through. */
export async function finishDeletions(): Promise<void> {
  undoable.clear();
  for (const id of Object.keys(getState().attachments.held)) await deleteForGood(id);
  await settleDeletedTasks();
  await sendDeletions();
}
