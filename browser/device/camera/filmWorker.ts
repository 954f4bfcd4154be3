import type { PixelSize } from '../../../src/platform/camera';

// Draws each frame of a film in the film's size, as the zoom stands, beside the page.

interface Start {
  readable: ReadableStream<VideoFrame>;
  writable: WritableStream<VideoFrame>;
  size: PixelSize;
}

let zoom = 1;

/** The middle of the frame in the film's shape, less what the zoom leaves out. */
function drawMiddle(context: OffscreenCanvasRenderingContext2D, frame: VideoFrame): void {
  const { width, height } = context.canvas;
  const { displayWidth, displayHeight } = frame;
  const scale = Math.max(width / displayWidth, height / displayHeight) * zoom;
  const [w, h] = [displayWidth * scale, displayHeight * scale];
  context.drawImage(frame, (width - w) / 2, (height - h) / 2, w, h);
}

function pass({ readable, writable, size }: Start): Promise<void> {
  const context = new OffscreenCanvas(size.width, size.height).getContext('2d', { alpha: false })!;
  const draw = new TransformStream<VideoFrame, VideoFrame>({
    transform: (frame, film) => {
      drawMiddle(context, frame);
      const { timestamp } = frame;
      // The camera stands still until its frames are given back.
      frame.close();
      film.enqueue(new VideoFrame(context.canvas, { timestamp }));
    },
  });
  return readable.pipeThrough(draw).pipeTo(writable);
}

self.onmessage = ({ data }: MessageEvent<{ zoom: number } & Partial<Start>>) => {
  zoom = data.zoom;
  // A film that was stopped ends its pipe with an error.
  if (data.readable) void pass(data as Start).catch(() => {});
};
