import { hardDeleteAttachment } from '../db/attachmentRows';
import type { Attachment } from '../db/records';
import { getStore } from '../store/access';
import { forgetCachedAttachment } from './attachmentCache';
import { deleteAttachmentFiles } from './attachmentFiles';
import { forgetAttachment } from './attachmentsSlice';

/** Removes an attachment from this phone only. If the service still has it, the next listing brings it back. */
export async function removeFromPhone(attachment: Attachment): Promise<void> {
  // Deletes the row first: a later start cleans up a file without a row, but not a row without its file.
  await hardDeleteAttachment(attachment.id);
  getStore()?.dispatch(forgetAttachment(attachment));
  await deleteAttachmentFiles(attachment);
  await forgetCachedAttachment(attachment.remoteUrl);
}
