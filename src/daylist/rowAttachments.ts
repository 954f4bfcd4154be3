import { listRemoteAttachmentsAnew } from '../attachments/attachmentFetcher';
import { resolveAttachmentUris } from '../attachments/attachmentFiles';
import type { AttachmentRecord } from '../attachments/attachmentsSlice';
import { forgetMissingThumbs, peekRemoteThumb } from '../attachments/rowMedia';
import { isFile } from '../db/attachmentKinds';
import { getState } from '../store/access';

export function rowThumbOf(taskId: string, attachment: AttachmentRecord): string | null {
  if (isFile(attachment)) return null;
  return resolveAttachmentUris(attachment).thumb ?? peekRemoteThumb(taskId, attachment);
}

const LISTING_PAUSE_MS = 300_000;
const listedAt = new Map<string, number>();
const views = new Set<() => void>();

/** Fetches the attachments of the tasks in view, each task's at most every five minutes. */
export function listRowAttachments(taskIds: readonly string[], now = Date.now()): void {
  // Without an account nobody has any, and each request would open the keychain while the user swipes to a page.
  if (!getState().auth.isAuthenticated) return;
  for (const id of taskIds) {
    const last = listedAt.get(id);
    if (last !== undefined && now - last < LISTING_PAUSE_MS) continue;
    listedAt.set(id, now);
    void listRemoteAttachmentsAnew(id).then((isListed) => {
      if (!isListed && listedAt.get(id) === now) listedAt.delete(id);
    });
  }
}

/** Calls `list` now, and whenever attachments may have changed elsewhere. It fetches those of the tasks in view. */
export function followRowAttachments(list: () => void): () => void {
  views.add(list);
  list();
  return () => views.delete(list);
}

/** Call when requests may succeed again. The tasks in view retry lists and thumbnails that could not be fetched. */
export function retryRowAttachments(): void {
  forgetMissingThumbs();
  for (const list of [...views]) list();
}

/** Call when files have changed elsewhere; without ids, those of any task. Tasks out of view are fetched once seen. */
export function noteChangedFiles(taskIds: readonly string[] = [...listedAt.keys()]): void {
  for (const id of taskIds) listedAt.delete(id);
  retryRowAttachments();
}

/** Call on sign-out, as the next account may have the same tasks. */
export function forgetListedRows(): void {
  listedAt.clear();
}
