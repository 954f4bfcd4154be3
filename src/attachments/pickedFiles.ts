import { device } from '../platform/device';
import type { PickedDocument } from '../platform/pickers';
import { checkFileSize, posixPath } from './attachmentFiles';

// A browser opens a chooser only for as long as the press that asks for it counts. So whoever picks does that first.

/** The path of a picture that the user picked, the app's own copy; null when none was picked. */
export async function pickPhotoFile(): Promise<string | null> {
  const { didCancel, errorCode, errorMessage, assets } = await device().pickers.pickPhoto();
  if (didCancel) return null;
  if (errorCode) throw new Error(`Image picker error: ${errorCode}${errorMessage ? ` (${errorMessage})` : ''}`);
  const asset = assets?.[0];
  if (!asset?.uri) return null;
  checkFileSize(asset.fileSize);
  return posixPath(asset.uri);
}

/** Pickers throw when the user picks nothing, each in its own words. */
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
