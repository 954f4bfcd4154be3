import { hardDeleteAttachment } from '../db/attachmentRows';
import type { Attachment } from '../db/records';
import { getStore } from '../store/access';
import { forgetCachedAttachment } from './attachmentCache';
import { deleteAttachmentFiles } from './attachmentFiles';
import { forgetAttachment } from './attachmentsSlice';

/** Takes an attachment off this phone alone. Where the service still has it, a listing brings it back. */
export async function removeFromPhone(attachment: Attachment): Promise<void> {
  // The row first: a file without one is found at a later start, a row without its file is not.
  await hardDeleteAttachment(attachment.id);
  getStore()?.dispatch(forgetAttachment(attachment));
  await deleteAttachmentFiles(attachment);
  await forgetCachedAttachment(attachment.remoteUrl);
}
