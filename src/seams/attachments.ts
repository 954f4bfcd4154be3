import { seamOf } from './seam';

interface Attachments {
  resumeUploadsHeldByGate(): void;
  /** Call after each sync and when the service is reachable again. Resumes uploads and deletes that had to wait. */
  followSync(): void;
  /** Before a sign-out: tells the service of every deleted file. */
  finishDeletions(): Promise<void>;
  /**
   * Call when files have changed on another device. Fetches the files of these tasks again, or of all tasks if there
   * are no ids. Tasks out of view are fetched when they come into view.
   */
  noteChangedFiles(taskIds?: readonly string[]): void;
  /** Before a sign-out: tries to upload every file that exists only on this device. */
  sendAllFiles(): Promise<void>;
  /** After a sign-out: deletes the user's downloaded files, avatars and cached URLs. */
  clearMediaCaches(): void;
  /** After a sign-out: deletes the files that the user attached on this device. */
  deleteAllAttachmentFiles(): Promise<void>;
  forgetAvatar(avatarUrl: string): void;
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
});
