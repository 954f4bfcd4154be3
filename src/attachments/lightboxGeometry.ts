import { clamp01, rubberBand } from '../lib/rubberBand';

// Pure geometry for opening, dragging and closing the lightbox. These functions run in every frame.

/** A finger that moves this many points up or down drags the picture. The same distance sideways turns the page. */
export const DRAG_ACTIVATION = 10;
/** A dragged picture shrinks until it has moved down by this share of the window's height. */
const DRAG_SHRINK_TRAVEL = 0.5;
const DRAG_MIN_SCALE = 0.75;
/** A drag down by a sixth of the window's height closes the lightbox: `dismissThreshold` halves this value. */
const DISMISS_TRAVEL = 1 / 3;
/** A released picture's position is predicted this many seconds ahead to decide whether the lightbox closes. */
export const DISMISS_PROJECTION_S = 0.2;
/** A downward throw faster than this, in points a second, closes the lightbox however short the drag was. */
const DISMISS_VELOCITY = 800;
/** The buttons begin to fade in after this share of the opening animation. */
const CHROME_FADE_START = 0.8;
const IN_PLACE_CLOSE_SCALE = 0.92;

const MIN_SCALE = 0.001;

/** The place of a page's picture in the open lightbox, while nobody drags it. */
export interface Frame {
  x: number;
  y: number;
  width: number;
  height: number;
}
/** The place of the thumbnail that the picture came from. */
export interface Box extends Frame {
  radius?: number;
}
interface Size {
  width: number;
  height: number;
}

/**
 * Moves the view that holds the picture from its place in the open lightbox towards the thumbnail. The view is
 * translated first, then scaled about its centre.
 */
export interface HeroTransform {
  translateX: number;
  translateY: number;
  scaleX: number;
  scaleY: number;
  borderRadius: number;
  /** Scale of the picture inside the view, so that it is cropped and never distorted. */
  imageScaleX: number;
  imageScaleY: number;
}
export const NO_TRANSFORM: HeroTransform = {
  translateX: 0,
  translateY: 0,
  scaleX: 1,
  scaleY: 1,
  borderRadius: 0,
  imageScaleX: 1,
  imageScaleY: 1,
};

export interface DragPose {
  translateX: number;
  translateY: number;
  scale: number;
  /** Opacity of the backdrop, which fades as the picture is dragged. */
  backdrop: number;
}
export const NO_DRAG: DragPose = { translateX: 0, translateY: 0, scale: 1, backdrop: 1 };

function mix(from: number, to: number, part: number): number {
  'worklet';
  return from + (to - from) * part;
}

export function centreOf({ x, y, width, height }: Frame): { x: number; y: number } {
  'worklet';
  return { x: x + width / 2, y: y + height / 2 };
}

/** The largest frame with this aspect ratio, in the middle of the window. A square while the ratio is unknown. */
export function containFrame(aspect: number, windowWidth: number, windowHeight: number): Frame {
  'worklet';
  const ratio = aspect > 0 ? aspect : 1;
  const width = Math.min(windowWidth, windowHeight * ratio);
  const height = Math.min(windowHeight, windowWidth / ratio);
  return { x: (windowWidth - width) / 2, y: (windowHeight - height) / 2, width, height };
}

/** A picture's width divided by its height; 0 while unknown. */
export function pageAspect(width?: number | null, height?: number | null, loaded?: Size | null): number {
  'worklet';
  if (width && height && width > 0 && height > 0) return width / height;
  return loaded && loaded.width > 0 && loaded.height > 0 ? loaded.width / loaded.height : 0;
}

export function isFlyableRect(rect: Size | null | undefined): boolean {
  'worklet';
  return !!rect && rect.width > 0 && rect.height > 0;
}

/** `p` is 0 at the thumbnail and 1 in the open lightbox; a spring can overshoot both. */
export function heroTransforms(from: Box, to: Frame, p: number): HeroTransform {
  'worklet';
  const start = centreOf(from);
  const end = centreOf(to);
  const scaleX = Math.max(mix(from.width, to.width, p) / to.width, MIN_SCALE);
  const scaleY = Math.max(mix(from.height, to.height, p) / to.height, MIN_SCALE);
  const imageScale = mix(Math.max(from.width / to.width, from.height / to.height), 1, p);
  return {
    translateX: mix(start.x, end.x, p) - end.x,
    translateY: mix(start.y, end.y, p) - end.y,
    scaleX,
    scaleY,
    borderRadius: ((from.radius ?? 0) * (1 - clamp01(p))) / Math.sqrt(scaleX * scaleY),
    imageScaleX: imageScale / scaleX,
    imageScaleY: imageScale / scaleY,
  };
}

/** Moves a thumbnail's box by `dy`, the distance that the thumbnail has scrolled since the box was measured. */
export function movedBox(box: Box | null, dy: number): Box | null {
  'worklet';
  return box && dy ? { ...box, y: box.y + dy } : box;
}

/** Places a view that is laid out in the window's top left corner exactly over the box. */
export function coverTransform(box: Box, laidWidth: number, laidHeight: number) {
  'worklet';
  return {
    translateX: box.x + (box.width - laidWidth) / 2,
    translateY: box.y + (box.height - laidHeight) / 2,
    scaleX: laidWidth > 0 ? box.width / laidWidth : 1,
    scaleY: laidHeight > 0 ? box.height / laidHeight : 1,
  };
}

/** Whether to draw the lightbox: not before it begins to open, nor in its last frame of closing. Flags are 0 or 1. */
export function lightboxVisible(shown: number, closing: number, inPlace: number, progress: number, fade: number) {
  'worklet';
  if (shown !== 1) return false;
  if (closing !== 1) return true;
  return (inPlace === 1 ? fade : progress) > 0;
}

export function chromeOpacity(progress: number): number {
  'worklet';
  return clamp01((progress - CHROME_FADE_START) / (1 - CHROME_FADE_START));
}

export function inPlaceSink(fade: number): number {
  'worklet';
  return mix(IN_PLACE_CLOSE_SCALE, 1, clamp01(fade));
}

export function dismissThreshold(windowHeight: number): number {
  'worklet';
  return windowHeight * DISMISS_TRAVEL * 0.5;
}

export function shouldDismiss(dy: number, vy: number, windowHeight: number): boolean {
  'worklet';
  return dy + vy * DISMISS_PROJECTION_S > dismissThreshold(windowHeight) || vy > DISMISS_VELOCITY;
}

/**
 * The anchor is the point where the finger grabbed the picture, relative to the picture's centre. That point stays
 * under the finger while the picture shrinks.
 */
export function dragPose(dx: number, dy: number, anchorX: number, anchorY: number, windowHeight: number): DragPose {
  'worklet';
  const travel = clamp01(dy / (windowHeight * DRAG_SHRINK_TRAVEL));
  const scale = mix(1, DRAG_MIN_SCALE, travel);
  const shownDy = dy < 0 ? -rubberBand(-dy, windowHeight) : dy;
  return {
    translateX: dx + (1 - scale) * anchorX,
    translateY: shownDy + (1 - scale) * anchorY,
    scale,
    backdrop: 1 - travel,
  };
}

/** Undoes the drag step by step while the picture flies back. `base` is the progress at which that flight began. */
export function dragPoseAt(pose: DragPose, progress: number, base: number): DragPose {
  'worklet';
  if (!(base > 0)) return pose;
  const part = clamp01(progress / base);
  return {
    translateX: pose.translateX * part,
    translateY: pose.translateY * part,
    scale: mix(1, pose.scale, part),
    backdrop: mix(1, pose.backdrop, part),
  };
}

export function withDrag(transform: HeroTransform, pose: DragPose | null): HeroTransform {
  'worklet';
  const { translateX, translateY, scale } = pose ?? NO_DRAG;
  return {
    ...transform,
    translateX: transform.translateX + translateX,
    translateY: transform.translateY + translateY,
    scaleX: transform.scaleX * scale,
    scaleY: transform.scaleY * scale,
  };
}

/**
 * The speed at which the closing animation begins after a throw, in progress per second. It is never above 0, since
 * closing takes the progress from 1 down to 0.
 */
export function closeVelocity(
  from: Box | null,
  to: Frame,
  base: number,
  pose: DragPose,
  vx: number,
  vy: number,
): number {
  'worklet';
  if (!from || !(base > 0)) return 0;
  const start = centreOf(from);
  const end = centreOf(to);
  const lineX = end.x - start.x + pose.translateX / base;
  const lineY = end.y - start.y + pose.translateY / base;
  const length = lineX ** 2 + lineY ** 2;
  return length >= 1 ? Math.min(0, (vx * lineX + vy * lineY) / length) : 0;
}
