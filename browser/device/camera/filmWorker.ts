import type { PixelSize } from '../../../src/platform/camera';

// A worker that draws each frame of a film in the film's size and at the present zoom.

interface Start {
  readable: ReadableStream<VideoFrame>;
  writable: WritableStream<VideoFrame>;
  size: PixelSize;
}

let zoom = 1;

/** Fills the canvas with the middle of the frame, enlarged by the zoom. */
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
      // The camera freezes until its frames are released.
      frame.close();
      film.enqueue(new VideoFrame(context.canvas, { timestamp }));
    },
  });
  return readable.pipeThrough(draw).pipeTo(writable);
}

self.onmessage = ({ data }: MessageEvent<{ zoom: number } & Partial<Start>>) => {
  zoom = data.zoom;
  // Stopping a film ends its pipe with an error, which can be ignored.
  if (data.readable) void pass(data as Start).catch(() => {});
};
