import { NO_ANSWER } from '../lib/inTime';
import { device } from '../platform/device';
import { NO_ROOM } from '../platform/files';
import { type Dimensions, durationMsOf, imageDimensionsOf } from './mediaFacts';

/** The longer edge of a poster, in pixels. */
const POSTER_EDGE = 256;

/** The video's own size and length. */
export interface PosterInfo extends Dimensions {
  durationMs: number | null;
}

/** Stands for a poster that the device was too slow or too full to make. The video may be fine, and is kept. */
export const NO_POSTER = { width: null, height: null, durationMs: null };

export const videoPosterAvailable = (): boolean => typeof device().utils.videoPoster === 'function';

export function parsePosterAnswer(text: unknown): PosterInfo | null {
  if (typeof text !== 'string' || !text) return null;
  let answer: unknown;
  try {
    answer = JSON.parse(text);
  } catch {
    // Unreadable text counts as no answer.
    return null;
  }
  const dimensions = imageDimensionsOf(answer);
  return dimensions && { ...dimensions, durationMs: durationMsOf(answer) };
}

/** Writes a video's poster frame. Both paths have no "file://". Null when the video cannot be read. */
export async function makeVideoPoster(
  videoPath: string,
  posterPath: string,
  edge = POSTER_EDGE,
): Promise<PosterInfo | typeof NO_POSTER | null> {
  const { utils } = device();
  try {
    return utils.videoPoster ? parsePosterAnswer(await utils.videoPoster(videoPath, posterPath, edge)) : null;
  } catch (error) {
    console.warn('[videoPoster] failed', error);
    const { code } = (error ?? {}) as { code?: unknown };
    return code === NO_ANSWER || code === NO_ROOM ? NO_POSTER : null;
  }
}
