import type { Box } from '../attachments/lightboxGeometry';
import type { MediaPage, VideoPage } from '../attachments/lightboxPages';

// Where a note's pictures are on the screen, so that the viewer can animate them out of the note and back.

/** How much of the note's top is covered by the header and its buttons. */
const NOTE_HEADER_HEIGHT = 64;

/** The vertical range of the window in which the note's body is visible. */
export interface Band {
  top: number;
  bottom: number;
}

function boxOf(frame: Partial<Box> | null | undefined): Box | null {
  const { x, y, width, height, radius } = frame ?? {};
  if (![x, y, width, height].every(Number.isFinite) || width! <= 0 || height! <= 0) return null;
  return { x: x!, y: y!, width: width!, height: height!, radius: radius && radius > 0 ? radius : 0 };
}

function framesOf(json: string | null | undefined): Array<Partial<Box> & { id?: unknown }> {
  try {
    const frames: unknown = JSON.parse(json || '[]');
    return Array.isArray(frames) ? frames : [];
  } catch {
    // Without these frames, the viewer opens with the tapped picture alone.
    return [];
  }
}

/** Boxes by attachment id, from top to bottom. For the tapped picture, `tapped` has a newer box than the JSON. */
export function parseImageBoxes(
  imageFramesJson: string | null | undefined,
  tapped: Partial<Box> & { id?: string },
): Map<string, Box> {
  const boxes = new Map<string, Box>();
  for (const frame of framesOf(imageFramesJson)) {
    const box = boxOf(frame);
    if (box && typeof frame.id === 'string' && frame.id && !boxes.has(frame.id)) boxes.set(frame.id, box);
  }
  const box = boxOf(tapped);
  if (tapped.id && box) boxes.set(tapped.id, { ...box, radius: box.radius || boxes.get(tapped.id)?.radius || 0 });
  return boxes;
}

export function visibleBand(viewport: {
  viewportY: number;
  viewportHeight: number;
  windowHeight: number;
  bottomCover?: number;
}): Band {
  const { viewportY, viewportHeight, windowHeight, bottomCover = 0 } = viewport;
  return {
    top: viewportY + NOTE_HEADER_HEIGHT,
    bottom: Math.min(viewportY + viewportHeight, windowHeight - bottomCover),
  };
}

/**
 * Returns `box` as measured at the tap, or null if the picture has since been scrolled out of `band`. The viewer adds
 * the scrolled distance itself.
 */
export function noteImageRect(
  box: Box | null | undefined,
  scrollDelta: number,
  band: Band | null | undefined,
): Box | null {
  if (!box || !band) return null;
  const top = box.y - scrollDelta;
  return top + box.height <= band.top || top >= band.bottom ? null : box;
}

export interface NoteVideo extends Pick<VideoPage, 'loadSourceUri' | 'durationMs' | 'width' | 'height'> {
  loadPosterUri(): Promise<string | null>;
}

/** One viewer page for each picture and video in the note, in the same order. */
export function noteImagePages(
  boxes: ReadonlyMap<string, Box>,
  uriOf: (id: string) => string | null,
  drawnIds: ReadonlySet<string>,
  loadPhoto: (id: string) => () => Promise<string | null>,
  videos: ReadonlyMap<string, NoteVideo>,
): MediaPage[] {
  return [...boxes].map(([id, { width, height }]): MediaPage => {
    const thumbUri = uriOf(id);
    const video = videos.get(id);
    if (video) {
      const loadPosterUri = thumbUri ? null : video.loadPosterUri;
      return { ...video, id, kind: 'video', thumbUri, loadPosterUri, sourceUri: null };
    }
    const size = drawnIds.has(id) ? { width, height } : null;
    return { id, kind: 'image', thumbUri, photoUri: null, loadPhotoUri: thumbUri ? null : loadPhoto(id), ...size };
  });
}
