import { hardDeleteAttachment } from '../db/attachmentRows';
import type { Plans } from '../store/plans';
import { telemetry } from '../telemetry/telemetry';
import { type AttachmentRecord, finalizeAttachment, insertAttachment, placeholderOf } from './attachmentsSlice';

interface AttachmentWork {
  /** Queues a finished file for its upload, without telling the user of a failure. */
  upload(id: string): void;
  deleteFiles(record: AttachmentRecord): void;
}

let work: AttachmentWork = { upload: () => {}, deleteFiles: () => {} };

export function onAttachmentWork(handlers: AttachmentWork): void {
  work = handlers;
}

const countAdded = () => telemetry.count('attachment.add');

export const attachmentsPlans: Plans = {
  [insertAttachment.type]: (record: AttachmentRecord, before) => {
    if (!before.attachments.held[record.id] && record.status !== 'pending') countAdded();
  },

  [finalizeAttachment.type]: ({ attachment }: { attachment: AttachmentRecord }, before) => {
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
};
