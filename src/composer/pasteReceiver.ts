import { MAX_ATTACHMENTS_PER_TASK, MAX_FILE_SIZE_BYTES } from '../attachments/attachmentFiles';
import {
  type AttachmentRecord,
  finalizeAttachment,
  removeAttachmentPlaceholder,
} from '../attachments/attachmentsSlice';
import { tellIfAwaitsRoom } from '../attachments/awaitedRoom';
import { type ClipboardMediaItem, readClipboardMedia } from '../attachments/clipboardMedia';
import { showStandIn } from '../attachments/standIn';
import { commitMedium } from '../attachments/taskAttachments';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { getState, getStore } from '../store/access';
import { findLiveTask } from '../store/rowReveal';
import { toast } from '../ui/toast';

export interface PasteTarget {
  id?: string | null;
  isDraft: boolean;
}

export interface PasteSituation {
  target: PasteTarget | null;
  isViewer: boolean;
  /** How many more attachments the task or draft may have. */
  room: number;
  recover(): void;
}

const MEBIBYTE = 1_048_576;

const drop = ({ path }: ClipboardMediaItem) =>
  device()
    .utils.fsDeleteFile(path)
    .catch(() => {
      // If deleting fails, the file stays until the app's next start deletes it.
    });

function tellFailure(error: unknown): void {
  if (tellIfAwaitsRoom(error)) return;
  if ((error as { code?: unknown } | null)?.code === 'FILE_TOO_LARGE') {
    toast.info(i18n.t('attachments.fileTooLarge', { limit: Math.round(MAX_FILE_SIZE_BYTES / MEBIBYTE) }));
    return;
  }
  console.error('[useTaskPaste] paste commit failed', error);
  toast.error(i18n.t('attachments.pasteAttachFailed'));
}

async function readItems(): Promise<ClipboardMediaItem[]> {
  try {
    return await readClipboardMedia();
  } catch (error) {
    tellFailure(error);
    return [];
  }
}

/** Attaches a pasted item. False when that fails; nothing of it is left behind then. */
async function attach(item: ClipboardMediaItem, { id, isDraft }: PasteTarget): Promise<boolean> {
  const store = getStore();
  if (!id || !store) {
    await drop(item);
    return false;
  }
  const { dispatch } = store;
  let staged: AttachmentRecord | undefined;
  const onStaged = (attachment: AttachmentRecord) => {
    staged = attachment;
    showStandIn(store, attachment, { isDraft });
  };
  try {
    dispatch(finalizeAttachment({ attachment: await commitMedium({ ...item, taskId: id, onStaged }) }));
    return true;
  } catch (error) {
    if (staged) dispatch(removeAttachmentPlaceholder({ id: staged.id, ownerId: id }));
    await drop(item);
    tellFailure(error);
    return false;
  }
}

/** The field may show another task by now. The paste still goes to the task or open draft that it was made for. */
const isStillWanted = ({ id }: PasteTarget, now: PasteTarget | null) =>
  now?.id === id || !!findLiveTask(getState(), id ?? '');

async function receive(situation: () => PasteSituation, heldBackText: boolean): Promise<void> {
  const { target, room } = situation();
  const items = await readItems();
  if (!items.length) {
    if (!heldBackText) return;
    try {
      situation().recover();
    } catch (error) {
      console.warn('[useTaskPaste] paste recovery failed', error);
    }
    return;
  }
  const taken = items.slice(0, room);
  const left = items.slice(room);
  await Promise.all(left.map(drop));
  if (!taken.length) {
    toast.info(i18n.t('camera.maxReached'));
    return;
  }
  let added = 0;
  for (const item of taken) {
    if (!target || !isStillWanted(target, situation().target)) await drop(item);
    else if (await attach(item, target)) added++;
  }
  if (left.length && added)
    toast.info(i18n.t('attachments.pasteTruncated', { added, total: items.length, limit: MAX_ATTACHMENTS_PER_TASK }));
}

/** Handles the pastes of one field, one at a time; a second one meanwhile is dropped. */
export function createPasteReceiver(situation: () => PasteSituation) {
  let isBusy = false;
  return async ({ suppressedText }: { suppressedText?: unknown }): Promise<void> => {
    const { target, isViewer } = situation();
    if (!target?.id || isViewer || isBusy) return;
    isBusy = true;
    try {
      await receive(situation, !!suppressedText);
    } finally {
      isBusy = false;
    }
  };
}
