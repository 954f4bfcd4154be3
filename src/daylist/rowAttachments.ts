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

/** Asks for the attachments of the tasks in view, each at most every five minutes. */
export function listRowAttachments(taskIds: readonly string[], now = Date.now()): void {
  // Without an account nobody has any, and each question would open the keychain while the page turns.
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

/** For who has tasks on the screen: `list` asks for those in view, now and whenever their files may have changed elsewhere. */
export function followRowAttachments(list: () => void): () => void {
  views.add(list);
  list();
  return () => views.delete(list);
}

/** For when the service can be asked again: the tasks in view catch up on lists and pictures that could not be had. */
export function retryRowAttachments(): void {
  forgetMissingThumbs();
  for (const list of [...views]) list();
}

/** Without ids the files of any task may have changed. Those out of view are asked for when they come into it. */
export function noteChangedFiles(taskIds: readonly string[] = [...listedAt.keys()]): void {
  for (const id of taskIds) listedAt.delete(id);
  retryRowAttachments();
}

/** For a sign-out: the next account's tasks can be the same ones. */
export function forgetListedRows(): void {
  listedAt.clear();
}
