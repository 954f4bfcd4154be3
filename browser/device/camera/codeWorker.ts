import decodeQR from 'qr/decode.js';

// A worker that looks for QR codes. Pictures come as a stream of frames or, where there is none, one by one.

const PAUSE_MS = 100;
/** Larger pictures are scaled down to this many pixels along the longer side, which is faster. */
const LOOK_EDGE = 1280;

function read(picture: VideoFrame | ImageBitmap, fullWidth: number, fullHeight: number): void {
  const scale = Math.min(1, LOOK_EDGE / Math.max(fullWidth, fullHeight));
  const width = Math.round(fullWidth * scale);
  const height = Math.round(fullHeight * scale);
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0, width, height);
  picture.close();
  try {
    postMessage({ code: decodeQR(context.getImageData(0, 0, width, height)) });
  } catch {
    // The picture shows no QR code.
  }
}

async function watch(readable: ReadableStream<VideoFrame>): Promise<void> {
  const frames = readable.getReader();
  for (let next = await frames.read(); !next.done; next = await frames.read()) {
    read(next.value, next.value.displayWidth, next.value.displayHeight);
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}

self.onmessage = async ({ data }: MessageEvent<{ readable?: ReadableStream<VideoFrame>; picture?: ImageBitmap }>) => {
  if (data.readable) return watch(data.readable);
  if (data.picture) read(data.picture, data.picture.width, data.picture.height);
  postMessage({ wantsNext: true });
};
