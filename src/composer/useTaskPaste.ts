import { useLayoutEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { MAX_ATTACHMENTS_PER_TASK } from '../attachments/attachmentFiles';
import { selectAttachmentCount } from '../attachments/attachmentsSlice';
import type { RootState } from '../store/state';
import { createPasteReceiver, type PasteTarget } from './pasteReceiver';

interface TaskPasteOptions {
  /** The task or draft that gets the pasted media. None is accepted while it is null or has no id. */
  target: PasteTarget | null;
  isViewer?: boolean;
  enabled?: boolean;
  /** The field holds back the text of a paste that seems to contain media. This inserts it if no media is found. */
  recover(): void;
}

/** Makes attachments of pasted photos and files. */
export function useTaskPaste({ target, isViewer = false, enabled = true, recover }: TaskPasteOptions) {
  const count = useSelector((state: RootState) => (target?.id ? selectAttachmentCount(state, target.id) : 0));
  const room = Math.max(0, MAX_ATTACHMENTS_PER_TASK - count);
  // A ref, so that a paste in progress sees the current values and not those of its start.
  const latest = useRef({ target, isViewer, room, recover });
  useLayoutEffect(() => {
    latest.current = { target, isViewer, room, recover };
  });
  const [onPasteMedia] = useState(() => createPasteReceiver(() => latest.current));
  return { accepts: enabled && !!target?.id && !isViewer, onPasteMedia };
}
