import type { Attachment } from '../db/records';
import { seamOf } from './seam';

/** Shows an attachment outside the app. */
export const attachmentViewerSeam = seamOf({
  /** From its local copy or after a download; null stands for a draft's attachment. Tells the user of its failures. */
  async openAttachmentFile(_attachment: Attachment, _taskId: string | null): Promise<void> {},
});
