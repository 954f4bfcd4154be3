import { useState } from 'react';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { MAX_ATTACHMENTS_PER_TASK } from './attachmentFiles';
import { selectAttachmentCount, selectDraftAttachments } from './attachmentsSlice';
import type { CameraTarget } from './cameraHandOver';

/**
 * How many attachments the target has, and how many more fit; a note has no limit. Both values are frozen while new
 * photos and videos are being added: these are still in the camera's tray, so they would count twice.
 */
export function useAttachmentRoom(target: CameraTarget, isAdding: boolean) {
  const count = useSelector((state: RootState) => {
    if (target.kind === 'note') return 0;
    return target.kind === 'draft'
      ? selectDraftAttachments(state, target.id).length
      : selectAttachmentCount(state, target.id);
  });
  const [heldBefore, setHeldBefore] = useState(count);
  if (!isAdding && count !== heldBefore) setHeldBefore(count);
  const held = isAdding ? heldBefore : count;
  const isLimited = target.kind !== 'note';
  return { held, isLimited, room: isLimited ? Math.max(0, MAX_ATTACHMENTS_PER_TASK - held) : Number.POSITIVE_INFINITY };
}
