import { findLiveTask } from '../store/rowReveal';
import type { TolvoStore } from '../store/state';
import { type AttachmentRecord, insertAttachment, pushDraftAttachment } from './attachmentsSlice';

/** Shows what is being prepared for a task or a draft. A draft may have become a task by now, and has kept its id. */
export function showStandIn(store: TolvoStore, attachment: AttachmentRecord, { isDraft }: { isDraft: boolean }): void {
  const { taskId } = attachment;
  const isStillDraft = isDraft && !findLiveTask(store.getState(), taskId);
  store.dispatch(isStillDraft ? pushDraftAttachment({ draftId: taskId, attachment }) : insertAttachment(attachment));
}
