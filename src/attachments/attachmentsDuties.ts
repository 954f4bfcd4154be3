import { hardDeleteAttachment } from '../db/attachmentRows';
import { dutiesOf, MEMORY_ONLY } from '../store/duties';
import { ANYONE, listOfTask } from '../store/rights';
import type { RootState } from '../store/state';
import { telemetry } from '../telemetry/telemetry';
import { type AttachmentRecord, attachmentSlice, placeholderOf } from './attachmentsSlice';

interface AttachmentWork {
  /** Queues a finished file for its upload, without telling the user of a failure. */
  upload(id: string): void;
  deleteFiles(record: AttachmentRecord): void;
}

let work: AttachmentWork = { upload: () => {}, deleteFiles: () => {} };

export function onAttachmentWork(handlers: AttachmentWork): void {
  work = handlers;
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
      if (!found) {
        // The user deleted it while its file was being prepared, and the time to undo that is over.
        void hardDeleteAttachment(attachment.id);
        work.deleteFiles(attachment);
      } else if (!found.inDraft) {
        work.upload(attachment.id);
        countAdded();
      }
    },
    sends: 'nothing',
  },

  deleteAttachment: {
    rights: { touches: (state, { id, taskId }) => [listOfTask(state, taskId ?? taskOfAttachment(state, id))] },
    // The row goes once the delete can no longer be undone.
    writes() {},
    sends: 'nothing',
  },

  setAttachments: MEMORY_ONLY,
  pushDraftAttachment: MEMORY_ONLY,
  removeAttachmentPlaceholder: MEMORY_ONLY,
  deleteDraftAttachment: MEMORY_ONLY,
  restoreAttachment: MEMORY_ONLY,
  releaseAttachment: MEMORY_ONLY,
  moveDraftAttachmentsToTask: MEMORY_ONLY,
  setAttachmentUploadFields: MEMORY_ONLY,
});
