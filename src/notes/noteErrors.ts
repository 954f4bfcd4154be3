import { attachmentWriteReject } from '../attachments/attachmentsApi';
import { storageRefusalMessage } from '../attachments/storageQuota';
import i18n, { type TextKey } from '../i18n/i18n';
import { toast } from '../ui/toast';

export type NoteMediaKind = 'image' | 'file' | 'video';

/** Tells the user why a photo, video or file could not be added to the note. Repeated errors share one toast. */
export function reportNoteMediaError(error: unknown, kind: NoteMediaKind = 'image'): void {
  const tell = (key: TextKey) => toast.error(i18n.t(key), { id: `note-editor:${key}` });
  const rejected = attachmentWriteReject(error);
  if (rejected) {
    tell(rejected === 'READ_ONLY' ? 'sharing.readOnlyBlocked' : 'sharing.notSharedBlocked');
    return;
  }
  const failed = kind === 'image' ? 'noteEditor.imageUploadFailed' : 'noteEditor.attachmentUploadFailed';
  const message = storageRefusalMessage(error, i18n.t);
  if (message) toast.error(i18n.t(failed), { id: 'note-editor:storage', message });
  else if ((error as { code?: string } | null)?.code === 'FILE_TOO_LARGE') {
    tell(kind === 'image' ? 'noteEditor.imageTooLarge' : 'noteEditor.attachmentTooLarge');
  } else tell(failed);
}
