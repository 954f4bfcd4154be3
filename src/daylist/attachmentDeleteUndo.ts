import {
  type AttachmentRecord,
  deleteAttachment,
  deleteDraftAttachment,
  releaseAttachment,
  restoreAttachment,
  selectAttachmentsForTask,
  selectDraftAttachments,
} from '../attachments/attachmentsSlice';
import { enqueue } from '../attachments/attachmentUploader';
import { deleteForGood } from '../attachments/deletedAttachments';
import { isFile, isVideo } from '../db/attachmentKinds';
import { getAttachmentById } from '../db/attachmentRows';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { getStore } from '../store/access';
import { findLiveTask } from '../store/rowReveal';
import type { RootState } from '../store/state';
import { finishUndos, pushUndo } from './undoStack';

// A deleted attachment leaves the screen at once. Its files are deleted only when the undo toast has gone.

interface Owner {
  taskId?: string | null;
  /** Takes precedence over `taskId`. */
  draftId?: string | null;
}

function isShown(state: RootState, { taskId, draftId }: Owner, id: string): boolean {
  const records = draftId ? selectDraftAttachments(state, draftId) : selectAttachmentsForTask(state, taskId ?? '');
  return records.some((record) => record.id === id);
}

const titleKeyOf = (attachment: AttachmentRecord) => {
  if (isVideo(attachment)) return 'undoToast.videoDeleted';
  return isFile(attachment) ? 'undoToast.fileDeleted' : 'undoToast.photoDeleted';
};

function messageOf(state: RootState, attachment: AttachmentRecord, { taskId }: Owner): string {
  if (isFile(attachment) && attachment.originalName) return attachment.originalName;
  return (taskId && findLiveTask(state, taskId)?.text) || '';
}

export function deleteAttachmentWithUndo({ attachment, ...owner }: Owner & { attachment: AttachmentRecord }): void {
  const store = getStore();
  const { taskId, draftId } = owner;
  const { id } = attachment;
  if (!store || !id || !(draftId || taskId) || !isShown(store.getState(), owner, id)) return;

  const snapshot = { ...attachment };
  if (draftId) store.dispatch(deleteDraftAttachment({ draftId, id }));
  else if (taskId) store.dispatch(deleteAttachment({ taskId, id }));
  // If the attachment is still shown, the delete was refused: the user may only read the task, and was told so.
  if (isShown(store.getState(), owner, id)) return;

  // Makes the delete final when the app goes to the background, as the system may then end the app at any time.
  // Otherwise the attachment would be back at the next start.
  const leaving = device().lifecycle.onChange((state) => {
    if (state === 'background') finishUndos();
  });
  pushUndo({
    icon: 'trash',
    title: i18n.t(titleKeyOf(attachment)),
    message: messageOf(store.getState(), attachment, draftId ? {} : owner),
    undo() {
      leaving.remove();
      void putBackAttachment(snapshot, { draftId });
    },
    finish() {
      leaving.remove();
      return finishAttachmentDelete(id, { draft: !!draftId });
    },
  });
}

/**
 * Restores a deleted attachment from its current database row. If its draft has become a task meanwhile, the attachment
 * is added to that task.
 */
async function putBackAttachment(
  snapshot: AttachmentRecord,
  { draftId = null }: Pick<Owner, 'draftId'> = {},
): Promise<void> {
  const store = getStore();
  if (!store) return;
  const { id } = snapshot;
  // A file that is still being copied has no row yet.
  const row = (await getAttachmentById(id)) ?? (snapshot.status === 'pending' ? snapshot : null);
  if (row?.status === 'failed') {
    await finishAttachmentDelete(id, { draft: !!draftId });
    return;
  }
  // Without a hold, its preparation has ended without a file.
  if (!row || row.deletedAt || !store.getState().attachments.held[id]) {
    store.dispatch(releaseAttachment(id));
    return;
  }

  const isPending = row.status === 'pending';
  const { deletedAt: _, previewUri, ...attachment } = { ...snapshot, ...row };
  const backToDraft = !!draftId && !findLiveTask(store.getState(), draftId);
  store.dispatch(
    restoreAttachment({
      attachment: isPending ? { ...attachment, previewUri } : attachment,
      draftId: backToDraft ? draftId : null,
    }),
  );
  if (!backToDraft && row.status === 'ready') enqueue(id, { quiet: true });
}

/** Deletes the attachment for good, once it can no longer be undone. Never rejects. */
export async function finishAttachmentDelete(id: string, { draft = false } = {}): Promise<void> {
  try {
    await deleteForGood(id, { isDraft: draft });
  } catch (error) {
    console.error('[attachmentDeleteUndo] finish failed', error);
  }
  getStore()?.dispatch(releaseAttachment(id));
}
