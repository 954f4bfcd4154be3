import type { AttachmentRecord } from '../attachments/attachmentsSlice';
import { retryFailedUploads } from '../attachments/attachmentUploader';
import { openAttachmentFile } from '../attachments/openAttachmentFile';
import { isFile } from '../db/attachmentKinds';
import refs from '../store/refManager';
import { hapticImpact } from '../ui/haptics';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { type Rect, rowThumbRect } from './rowGeometry';
import { CHIP_RADIUS, CHIP_SIZE } from './rowMetrics';

const THUMB_TOP_IN_ROW = (ROW_HEIGHT - CHIP_SIZE) / 2;

export interface RowAttachmentTap {
  taskId: string;
  attachments: readonly AttachmentRecord[];
  /** Where on the screen the row shows its attachment chip. */
  box: Rect;
  thumbUri?: string | null;
  pageColor: string;
}

/** Opens the attachment that the chip in a task's row shows, which is the task's last one. */
export function openRowAttachment({ taskId, attachments, box, thumbUri = null, pageColor }: RowAttachmentTap): void {
  const attachment = attachments[attachments.length - 1];
  if (!attachment || attachment.status === 'pending') return;

  hapticImpact('light');
  if (attachment.uploadStatus === 'failed') {
    retryFailedUploads(attachments);
    return;
  }
  if (isFile(attachment)) {
    void openAttachmentFile(attachment, taskId);
    return;
  }

  const from = box.width > 0 && box.height > 0 ? { ...box, radius: CHIP_RADIUS } : null;
  const tapRowTop = refs.locateDayListRow?.(taskId)?.top;
  const getSourceRect = () =>
    rowThumbRect({ tapRect: from, tapRowTop, row: refs.locateDayListRow?.(taskId), thumbTopInRow: THUMB_TOP_IN_ROW });
  refs.lightbox?.open({
    taskId,
    initialAttachmentId: attachment.id,
    from,
    getSourceRect: from && tapRowTop !== undefined ? getSourceRect : undefined,
    thumbUri,
    coverColor: pageColor,
  });
}
