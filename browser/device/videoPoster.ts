import { readFile, storeFile } from './files';

/** The first frame is often black. */
const POSTER_SECONDS = 0.1;
const POSTER_QUALITY = 0.85;
/** Past the end of any video. */
const FAR_SECONDS = 1e7;

function reach(video: HTMLVideoElement, event: 'loadeddata' | 'seeked', start: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message || 'Unreadable video')), {
      once: true,
    });
    start();
  });
}

const seek = (video: HTMLVideoElement, seconds: number) =>
  reach(video, 'seeked', () => {
    video.currentTime = seconds;
  });

async function drawPoster(video: HTMLVideoElement, edge: number): Promise<Blob> {
  const { videoWidth: width, videoHeight: height } = video;
  const scale = Math.min(1, edge / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', POSTER_QUALITY));
  if (!picture) throw new Error('The video has no picture');
  return picture;
}

export async function videoPoster(path: string, poster: string, edge: number): Promise<string> {
  const address = URL.createObjectURL(await readFile(path));
  const video = document.createElement('video');
  video.muted = true;
  video.preload = 'auto';
  try {
    await reach(video, 'loadeddata', () => {
      video.src = address;
    });
    // A recording made in a browser tells its length only once its end was seen.
    if (video.duration === Number.POSITIVE_INFINITY) await seek(video, FAR_SECONDS);
    const { videoWidth: width, videoHeight: height, duration } = video;
    await seek(video, Math.min(POSTER_SECONDS, duration / 2));
    await storeFile(poster, await drawPoster(video, edge));
    return JSON.stringify({ width, height, durationMs: Math.round(duration * 1000) });
  } finally {
    video.removeAttribute('src');
    URL.revokeObjectURL(address);
  }
}
