import { isFile, isPhoto, isVideo } from '../db/attachmentKinds';
import type { Attachment } from '../db/records';

export interface AttachedCounts {
  photos: number;
  videos: number;
  files: number;
}

export const countAttached = (attachments: readonly Attachment[]): AttachedCounts => ({
  photos: attachments.filter(isPhoto).length,
  videos: attachments.filter(isVideo).length,
  files: attachments.filter(isFile).length,
});

type Texts = (key: `actionMenu.details.${keyof AttachedCounts}`, parameters: { count: number }) => string;

/** A text such as "2 photos, 1 file"; empty when nothing is attached. */
export const attachedText = (counts: AttachedCounts, t: Texts): string =>
  (['photos', 'videos', 'files'] as const)
    .filter((kind) => counts[kind] > 0)
    .map((kind) => t(`actionMenu.details.${kind}`, { count: counts[kind] }))
    .join(', ');
