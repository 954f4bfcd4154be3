import type { Attachment } from '../db/records';
import { seamOf } from './seam';

interface Attachments {
  resumeUploadsHeldByGate(): void;
  /** Called after each sync and when the service is reachable again. Resumes uploads and deletes that waited for it. */
  followSync(): void;
  /** Before a sign-out: tells the service of every deleted file. */
  finishDeletions(): Promise<void>;
  /** Fetches the files of these tasks again, or of all without ids. Tasks out of view follow once they are seen. */
  noteChangedFiles(taskIds?: readonly string[]): void;
  /** Before a sign-out: tries to upload every file that exists only on this device. */
  sendAllFiles(): Promise<void>;
  /** After a sign-out: deletes the user's downloaded files, avatars and cached URLs. */
  clearMediaCaches(): void;
  /** After a sign-out: deletes the files that the user attached on this device. */
  deleteAllAttachmentFiles(): Promise<void>;
  forgetAvatar(avatarUrl: string): void;

  /** Null on a device without a camera. It is not offered then. */
  openCamera: ((owner: { kind: 'draft' | 'task'; id: string }) => void) | null;
  /**
   * Opens a file in another app, after downloading it if needed. `taskId` is null for a draft's attachment. Tells the
   * user if it fails.
   */
  openAttachmentFile(attachment: Attachment, taskId: string | null): Promise<void>;
}

export const attachmentsSeam = seamOf<Attachments>({
  resumeUploadsHeldByGate() {},
  followSync() {},
  async finishDeletions() {},
  noteChangedFiles() {},
  async sendAllFiles() {},
  clearMediaCaches() {},
  async deleteAllAttachmentFiles() {},
  forgetAvatar() {},
  openCamera: null,
  async openAttachmentFile() {},
});
