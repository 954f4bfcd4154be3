import { posixPath } from '../attachments/attachmentFiles';
import { device } from '../platform/device';
import { isSessionLoss } from '../sync/apiClient';
import { ApiError } from '../sync/apiError';
import { telemetry } from '../telemetry/telemetry';
import {
  buildFeedbackClientContext,
  FEEDBACK_ALLOWED_MIME_TYPES,
  FEEDBACK_ATTACHMENT_MAX_BYTES,
  type FeedbackCategory,
  type FeedbackImage,
  normalizeMime,
  presignFeedbackAttachments,
  submitFeedback,
  uploadFeedbackAttachment,
} from './feedbackApi';
import { logRefusal } from './profileFailure';

export interface Feedback {
  category: FeedbackCategory;
  /** 0 when the user gave no rating. */
  rating: number;
  message: string;
  images: FeedbackImage[];
}

type PickRefusal = 'feedback.pickerError' | 'feedback.unsupportedType' | 'feedback.tooLarge';

/** Resolves to the picked image, to the reason why it is refused, or to null when the user picked none. */
export async function pickFeedbackImage(): Promise<FeedbackImage | PickRefusal | null> {
  try {
    const { didCancel, errorCode, assets } = await device().pickers.pickPhoto();
    if (didCancel) return null;
    if (errorCode) return 'feedback.pickerError';
    const asset = assets?.[0];
    if (!asset?.uri) return null;
    const path = posixPath(asset.uri);
    const mimeType = normalizeMime(asset.type);
    // Measured here, since a picker may report no size or a wrong one.
    const sizeBytes = await device().utils.fsFileSize(path);
    const refusal: PickRefusal | null = !FEEDBACK_ALLOWED_MIME_TYPES.includes(mimeType)
      ? 'feedback.unsupportedType'
      : sizeBytes == null
        ? 'feedback.pickerError'
        : sizeBytes > FEEDBACK_ATTACHMENT_MAX_BYTES
          ? 'feedback.tooLarge'
          : null;
    if (!refusal)
      return {
        localUri: asset.uri,
        fileName: asset.fileName || `image-${Date.now()}`,
        mimeType,
        sizeBytes: sizeBytes!,
      };
    dropFeedbackImages([asset.uri]);
    return refusal;
  } catch (error) {
    console.warn('[feedback] image pick failed', error);
    return 'feedback.pickerError';
  }
}

/** Deletes picked images, which are the app's own copies. */
export function dropFeedbackImages(uris: string[]): void {
  for (const uri of uris)
    device()
      .utils.fsDeleteFile(posixPath(uri))
      // If this fails, the file is deleted when the user first picks a file after the next start of the app.
      .catch(() => {});
}

async function uploadImages(images: FeedbackImage[]) {
  if (!images.length) return undefined;
  const slots = await presignFeedbackAttachments(
    images.map(({ fileName, mimeType, sizeBytes }) => ({ fileName, mimeType, sizeBytes })),
  );
  if (slots.length !== images.length) throw new Error('Presign returned wrong slot count');
  await Promise.all(
    slots.map(({ uploadUrl, mimeType }, index) =>
      uploadFeedbackAttachment(uploadUrl, images[index].localUri, mimeType),
    ),
  );
  return slots.map(({ storageKey, fileName, mimeType, sizeBytes }) => ({ storageKey, fileName, mimeType, sizeBytes }));
}

export async function sendFeedback({ category, rating, message, images }: Feedback): Promise<void> {
  const body = message.trim();
  const attachments = await uploadImages(images);
  await submitFeedback({
    category,
    ...(rating > 0 && { rating }),
    body,
    clientContext: buildFeedbackClientContext(),
    ...(attachments && { attachments }),
  });
  telemetry.track('feedback.submit', {
    category,
    rated: rating > 0,
    attachmentCount: images.length,
    bodyLength: body.length,
  });
}

/** What to tell the user: the key of a translation, or a text that is shown as it is. */
export function feedbackFailure(failure: unknown, hasImages: boolean) {
  if (failure instanceof ApiError) {
    logRefusal('[feedback] submit', failure);
    if (failure.status === 429) return { key: 'feedback.rateLimited' } as const;
    return failure.message ? { text: failure.message } : ({ key: 'feedback.genericError' } as const);
  }
  console.warn('[feedback] submit failed', failure);
  if (isSessionLoss(failure)) return { text: 'Sign in required' };
  return { key: hasImages ? 'feedback.uploadFailed' : 'feedback.genericError' } as const;
}
