import { device } from '../platform/device';
import type { PickedDocument } from '../platform/pickers';
import { checkFileSize, posixPath } from './attachmentFiles';
import { type ClipboardMediaItem, UNKNOWN_MIME } from './clipboardMedia';

// Browsers open a file chooser only during the user activation of a press. So call these functions before any `await`.

/** Lets the user pick a picture. Resolves to the app's own copy, or to null when none was picked. */
export async function pickPhotoFile(): Promise<ClipboardMediaItem | null> {
  const { didCancel, errorCode, errorMessage, assets } = await device().pickers.pickPhoto();
  if (didCancel) return null;
  if (errorCode) throw new Error(`Image picker error: ${errorCode}${errorMessage ? ` (${errorMessage})` : ''}`);
  const asset = assets?.[0];
  if (!asset?.uri) return null;
  checkFileSize(asset.fileSize);
  const { uri, type, fileName, fileSize } = asset;
  return {
    path: posixPath(uri),
    mimeType: type || UNKNOWN_MIME,
    originalName: fileName || null,
    sizeBytes: fileSize || 0,
    isImage: true,
  };
}

/** File pickers throw when the user picks nothing, each with a message of its own. */
function isPickerCancel(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  return code === 'OPERATION_CANCELED' || (typeof message === 'string' && /cancel/i.test(message));
}

/** Empty when the user picks nothing. */
export async function pickDocuments(options: { multiple: boolean }): Promise<PickedDocument[]> {
  try {
    const entries: unknown = await device().pickers.pickDocuments(options);
    return Array.isArray(entries) ? entries : [];
  } catch (error) {
    if (isPickerCancel(error)) return [];
    throw error;
  }
}
