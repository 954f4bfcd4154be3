import type { PixelSize } from '../../../src/platform/camera';

export interface PreviewView {
  /** The preview's own size, and that of the camera's picture behind it. */
  frame: PixelSize;
  picture: PixelSize;
  fit: 'cover' | 'contain';
  zoom: number;
  mirrored: boolean;
}

/** Converts a point of the preview to a place in the camera's picture, from 0 to 1 in each direction. */
export function pictureAt(x: number, y: number, { frame, picture, fit, zoom, mirrored }: PreviewView) {
  const scales = [frame.width / picture.width, frame.height / picture.height];
  const scale = (fit === 'cover' ? Math.max(...scales) : Math.min(...scales)) * zoom;
  const across = (x - frame.width / 2) / (picture.width * scale);
  const down = (y - frame.height / 2) / (picture.height * scale);
  const inside = (place: number) => Math.min(1, Math.max(0, 0.5 + place));
  return { x: inside(mirrored ? -across : across), y: inside(down) };
}
