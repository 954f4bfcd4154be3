import type { Attachment } from '../db/records';
import { seamOf } from './seam';

interface Attachments {
  resumeUploadsHeldByGate(): void;
  /** After each sync, and when the service can be reached again: takes up what waits for that or depends on the tasks. */
  followSync(): void;
  /** Tells the service of what was deleted, for who is about to sign out. */
  finishDeletions(): Promise<void>;
  /** Asks anew for the files of these tasks, where they are on the screen; for those of all without ids. */
  noteChangedFiles(taskIds?: readonly string[]): void;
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
