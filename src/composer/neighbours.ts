import type { AttachmentRecord } from '../attachments/attachmentsSlice';
import type { SlotAction } from '../db/composerSlots';

export interface AttachmentOwner {
  kind: 'draft' | 'task';
  id: string;
}

/** Resolves to null when the user picked nothing; `onStaged` hears of the stand-in while the file is prepared. */
export type PickAttachment = (request: {
  taskId: string;
  onStaged(attachment: AttachmentRecord): void;
}) => Promise<AttachmentRecord | null>;

/**
 * What the composer starts in subsystems that come after it. They join their own functions on; until then each does the
 * least that is right, and an action whose function is null is not offered.
 */
export interface ComposerNeighbours {
  enqueueUpload(attachmentId: string): void;
  openCamera: ((owner: AttachmentOwner) => void) | null;
  pickGalleryImage: PickAttachment | null;
  pickFile: PickAttachment | null;
}

const joined: ComposerNeighbours = {
  // A file that has not been queued waits as pending, and the next pass over the stored rows finds it.
  enqueueUpload() {},
  openCamera: null,
  pickGalleryImage: null,
  pickFile: null,
};

export const neighbours: Readonly<ComposerNeighbours> = joined;

const OFFERED: Partial<Record<SlotAction, () => boolean>> = {
  camera: () => !!joined.openCamera,
  gallery: () => !!joined.pickGalleryImage,
  attach: () => !!joined.pickFile,
};

/** Whether what carries the action out has been joined on. */
export const canCarryOut = (action: SlotAction) => OFFERED[action]?.() ?? true;

export function joinComposerNeighbours(functions: Partial<ComposerNeighbours>): void {
  Object.assign(joined, functions);
}
