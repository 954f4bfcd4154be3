import { getAttachmentById, hardDeleteAttachment } from '../db/attachmentRows';
import { dutiesOf, MEMORY_ONLY } from '../store/duties';
import { ANYONE, listOfTask } from '../store/rights';
import type { RootState } from '../store/state';
import { telemetry } from '../telemetry/telemetry';
import { deleteAttachmentFiles } from './attachmentFiles';
import { type AttachmentRecord, attachmentSlice, placeholderOf } from './attachmentsSlice';
import { enqueue } from './attachmentUploader';
import { isDeletedEarly } from './ownRun';

/**
 * Deletes a finished file whose attachment is no longer in the store. Usually the user deleted the attachment while its
 * file was being prepared. Otherwise the file is still needed.
 */
async function dropDeleted(record: AttachmentRecord): Promise<void> {
  const row = await getAttachmentById(record.id);
  if (row && !row.deletedAt && !isDeletedEarly(record.id)) return;
  await hardDeleteAttachment(record.id);
  await deleteAttachmentFiles(record);
}

const taskOfAttachment = ({ attachments }: RootState, id: string) =>
  Object.entries(attachments.byTaskId).find(([, held]) => held.some((record) => record.id === id))?.[0];

const countAdded = () => telemetry.count('attachment.add');

export const attachmentsDuties = dutiesOf(attachmentSlice, {
  insertAttachment: {
    rights: ANYONE,
    writes(record, before) {
      if (!before.attachments.held[record.id] && record.status !== 'pending') countAdded();
    },
    sends: 'nothing',
  },

  finalizeAttachment: {
    rights: ANYONE,
    writes({ attachment }, before) {
      if (before.attachments.held[attachment.id]) return;
      const found = placeholderOf(before.attachments, attachment);
      if (!found) void dropDeleted(attachment);
      else if (!found.inDraft) {
        enqueue(attachment.id, { quiet: true });
        countAdded();
      }
    },
    sends: 'nothing',
  },

  deleteAttachment: {
    rights: { touches: (state, { id, taskId }) => [listOfTask(state, taskId ?? taskOfAttachment(state, id))] },
    // Nothing is written while the user can undo the delete. After that, the attachment's row is marked as deleted.
    writes() {},
    sends: 'nothing',
  },

  setAttachments: MEMORY_ONLY,
  setTaskAttachments: MEMORY_ONLY,
  pushDraftAttachment: MEMORY_ONLY,
  removeAttachmentPlaceholder: MEMORY_ONLY,
  deleteDraftAttachment: MEMORY_ONLY,
  restoreAttachment: MEMORY_ONLY,
  forgetAttachment: MEMORY_ONLY,
  releaseAttachment: MEMORY_ONLY,
  moveDraftAttachmentsToTask: MEMORY_ONLY,
  setAttachmentUploadFields: MEMORY_ONLY,
});
