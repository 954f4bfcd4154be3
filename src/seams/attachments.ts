import type { Attachment } from '../db/records';
import { seamOf } from './seam';

interface Attachments {
  resumeUploadsHeldByGate(): void;
  retryOfflineUploads(): void;
  /** For who is about to sign out: tries to send every file that is only here. */
  sendAllFiles(): Promise<void>;
  /** Forgets downloaded files, avatars and cached addresses of the user who left. */
  clearMediaCaches(): void;
  /** Removes what that user had attached here. */
  deleteAllAttachmentFiles(): Promise<void>;
  forgetAvatar(avatarUrl: string): void;

  /** Null while there is no camera: then it is not offered. */
  openCamera: ((owner: { kind: 'draft' | 'task'; id: string }) => void) | null;
  /**
   * Shows a file outside the app, from its local copy or after a download; null stands for a draft's attachment. Tells
   * the user of its failures.
   */
  openAttachmentFile(attachment: Attachment, taskId: string | null): Promise<void>;
}

export const attachmentsSeam = seamOf<Attachments>({
  resumeUploadsHeldByGate() {},
  retryOfflineUploads() {},
  async sendAllFiles() {},
  clearMediaCaches() {},
  async deleteAllAttachmentFiles() {},
  forgetAvatar() {},
  openCamera: null,
  async openAttachmentFile() {},
});
