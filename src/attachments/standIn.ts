import { findLiveTask } from '../store/rowReveal';
import type { TolvoStore } from '../store/state';
import { type AttachmentRecord, insertAttachment, pushDraftAttachment } from './attachmentsSlice';

/** Adds the placeholder of a new attachment to its task or draft. The draft may be a task by now, with the same id. */
export function showStandIn(store: TolvoStore, attachment: AttachmentRecord, { isDraft }: { isDraft: boolean }): void {
  const { taskId } = attachment;
  const isStillDraft = isDraft && !findLiveTask(store.getState(), taskId);
  store.dispatch(isStillDraft ? pushDraftAttachment({ draftId: taskId, attachment }) : insertAttachment(attachment));
}
