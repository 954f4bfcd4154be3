import { inTime } from '../../src/lib/inTime';
import { readFile, storeFile } from './files';

/** The poster frame is taken a moment after the start, as the first frame is often black. */
const POSTER_SECONDS = 0.1;
const POSTER_QUALITY = 0.85;
/** A time past the end of any video. A seek to it makes the browser find out the real length. */
const FAR_SECONDS = 1e7;
/** How long to wait for the frame after a seek, in browsers that do not report when they show it. */
const PICTURE_MS = 300;

function reach(video: HTMLVideoElement, event: 'loadedmetadata' | 'seeked', start: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message || 'Unreadable video')), {
      once: true,
    });
    start();
  });
}

/** Waits for the seek, not for more data: many phones load no more than a film's metadata until it plays or seeks. */
const seek = (video: HTMLVideoElement, seconds: number) =>
  reach(video, 'seeked', () => {
    video.currentTime = seconds;
  });

/** Seeks, then waits for the picture, since Safari sends `seeked` before it has one. */
async function showPlace(video: HTMLVideoElement, seconds: number): Promise<void> {
  const shown = new Promise<void>((resolve) => void video.requestVideoFrameCallback?.(() => resolve()));
  await seek(video, seconds);
  await Promise.race([shown, new Promise((resolve) => setTimeout(resolve, PICTURE_MS))]);
}

/** What a video shows now, as a JPEG whose longer side has at most `edge` pixels. */
export async function pictureOf(video: HTMLVideoElement, quality: number, edge = Infinity): Promise<Blob> {
  const { videoWidth: width, videoHeight: height } = video;
  const scale = Math.min(1, edge / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!picture) throw new Error('The video has no picture');
  return picture;
}

async function makePoster(video: HTMLVideoElement, address: string, edge: number) {
  await reach(video, 'loadedmetadata', () => {
    video.src = address;
  });
  // A recording made in a browser reports its length only after a seek to its end.
  if (video.duration === Number.POSITIVE_INFINITY) await seek(video, FAR_SECONDS);
  const { videoWidth: width, videoHeight: height, duration } = video;
  await showPlace(video, Math.min(POSTER_SECONDS, duration / 2));
  const facts = { width, height, durationMs: Math.round(duration * 1000) };
  return { facts, picture: await pictureOf(video, POSTER_QUALITY, edge) };
}

export async function videoPoster(path: string, poster: string, edge: number): Promise<string> {
  const address = URL.createObjectURL(await readFile(path));
  const video = document.createElement('video');
  Object.assign(video, { muted: true, playsInline: true, preload: 'auto' });
  try {
    const { facts, picture } = await inTime(makePoster(video, address, edge));
    await storeFile(poster, picture);
    return JSON.stringify(facts);
  } finally {
    // Frees the video's decoder: phones have only a few.
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(address);
  }
}
