import type { AttachmentRecord } from '../attachments/attachmentsSlice';
import { peekRemoteThumb } from '../attachments/rowMedia';
import { isFile } from '../db/attachmentKinds';

interface RowAttachmentSources {
  /** The thumbnail on this device; null when it has none. */
  localThumbOf(attachment: AttachmentRecord): string | null;
  /** Brings a task's attachments from the service into the store. Handles its own failures. */
  listRemote(taskId: string): void;
}

const sources: RowAttachmentSources = {
  localThumbOf: ({ previewUri }) => previewUri ?? null,
  listRemote() {},
};

export function joinRowAttachments(joined: RowAttachmentSources): void {
  Object.assign(sources, joined);
}

export function rowThumbOf(taskId: string, attachment: AttachmentRecord): string | null {
  if (isFile(attachment)) return null;
  return sources.localThumbOf(attachment) ?? peekRemoteThumb(taskId, attachment);
}

const LISTING_PAUSE_MS = 300_000;
const listedAt = new Map<string, number>();

/** Asks for the attachments of the tasks in view, each at most every five minutes. */
export function listRowAttachments(taskIds: readonly string[], now = Date.now()): void {
  for (const id of taskIds) {
    const last = listedAt.get(id);
    if (last !== undefined && now - last < LISTING_PAUSE_MS) continue;
    listedAt.set(id, now);
    sources.listRemote(id);
  }
}
