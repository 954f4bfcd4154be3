import { device } from '../platform/device';
import { api } from '../sync/apiClient';
import { getBatchContext } from '../telemetry/telemetryContext';

export const FEEDBACK_BODY_MAX = 10_000;
export const FEEDBACK_MAX_ATTACHMENTS = 3;
/** 5 MiB. */
export const FEEDBACK_ATTACHMENT_MAX_BYTES = 5_242_880;
export const FEEDBACK_ALLOWED_MIME_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/heic'];
export const FEEDBACK_CATEGORIES = ['bug', 'feature_request', 'praise', 'other'] as const;

export type FeedbackCategory = (typeof FEEDBACK_CATEGORIES)[number];

interface ImageFacts {
  fileName: string;
  mimeType: string;
  sizeBytes: number;
}

export interface FeedbackImage extends ImageFacts {
  localUri: string;
}

export interface FeedbackSlot extends ImageFacts {
  uploadUrl: string;
  storageKey: string;
}

export interface FeedbackClientContext {
  appVersion: string;
  buildNumber: string;
  bundleId: string;
  platform: 'android';
  osVersion: string;
  deviceModel: string;
  locale: string;
  currentRoute?: string;
}

export interface FeedbackSubmission {
  category: FeedbackCategory;
  rating?: number;
  body: string;
  clientContext: FeedbackClientContext;
  attachments?: Array<ImageFacts & { storageKey: string }>;
}

export function normalizeMime(type: string | null | undefined): string {
  const mimeType = type?.toLowerCase() ?? '';
  return mimeType === 'image/jpg' ? 'image/jpeg' : mimeType;
}

export async function presignFeedbackAttachments(attachments: ImageFacts[]): Promise<FeedbackSlot[]> {
  const { data } = await api.post<{ slots?: FeedbackSlot[] }>('/feedback/attachments/presign', { attachments });
  return data?.slots ?? [];
}

/** Uploads to a presigned URL of the file storage, which must not get the user's token. */
export async function uploadFeedbackAttachment(url: string, localUri: string, mimeType: string): Promise<void> {
  const status = await device().putFile({ url, fileUri: localUri, contentType: mimeType });
  if (status < 200 || status >= 300) throw new Error(`Upload failed (${status})`);
}

export async function submitFeedback(submission: FeedbackSubmission): Promise<unknown> {
  return (await api.post('/feedback', submission)).data;
}

export function buildFeedbackClientContext({ currentRoute }: { currentRoute?: string } = {}): FeedbackClientContext {
  const { app, device: phone } = getBatchContext();
  return {
    appVersion: app.version,
    buildNumber: app.build,
    bundleId: app.bundleId,
    platform: phone.os,
    osVersion: phone.osVersion,
    deviceModel: phone.model,
    locale: phone.locale,
    ...(currentRoute && { currentRoute }),
  };
}
