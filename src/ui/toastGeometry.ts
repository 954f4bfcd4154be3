import { clamp, rubberBand } from '../lib/rubberBand';

export const TOAST_MARGIN = 10;
/** Gap between the safe area's top and a toast. */
const TOAST_TOP_GAP = 4;
export const TOAST_RADIUS = 22;
export const TOAST_MIN_HEIGHT = 56;
/** How far the finger moves before its touch becomes a drag. */
export const DRAG_SLOP = 6;
/** How long a released toast is assumed to go on at its velocity, to find out whether the swipe dismisses it. */
const PROJECTION_SECONDS = 0.2;
/** In points per second. A flick this fast dismisses a toast however little it has moved. */
const DISMISS_VELOCITY = 800;

export const SUMMARY_HERO_SIZE = 48;
export const SUMMARY_DOT_SIZE = 12;
export const SUMMARY_DOT_GAP = 8;
const SUMMARY_DOTS_MAX = 8;
export const SUMMARY_STAGGER_MS = 30;
export const SUMMARY_BEAT_HOLD_MS = 120;
export const SUMMARY_HOLD_MS = 8000;

// A screen with a tall top inset has a black pill at its top centre, out of which toasts and the card grow.
const ISLAND_INSET_MIN = 59;
const ISLAND_WIDTH = 120;
const ISLAND_HEIGHT = 36;
/** Top edge of the island at a top inset of `ISLAND_INSET_MIN`. A taller inset moves the island down. */
const ISLAND_TOP = 11;
export const ISLAND_FILL = '#000000';
/** How far above the island's top the grown card begins. */
const ISLAND_CARD_LIFT = 0.5;
export const ISLAND_CARD_RADIUS = 44;
const ISLAND_CONTENT_GAP = 6;
export const ISLAND_CONTENT_SIDE_PADDING = 20;
export const ISLAND_CONTENT_BOTTOM_PADDING = 14;
/** How far a card has grown out of the island, from 0 to 1, when its content begins to fade in. */
const ISLAND_CONTENT_FADE_FROM = 0.4;
export const ISLAND_CONTENT_SCALE_FROM = 0.9;
export const ISLAND_CONTENT_BLUR = 6;

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type SwipeAxis = 'x' | 'y';
export type SwipeExit = 'up' | 'left' | 'right';

export function toastTopFor(topInset: number): number {
  return topInset + TOAST_TOP_GAP;
}

/** The daily summary card's height. The card covers the home screen's header and calendar. */
export function summaryHeightFor(headerHeight: number, calendarHeight: number): number {
  return headerHeight + calendarHeight - TOAST_TOP_GAP;
}

export function dragAxisFor(dx: number, dy: number): SwipeAxis {
  'worklet';
  return Math.abs(dx) > Math.abs(dy) ? 'x' : 'y';
}

/** The toast follows the finger, but gives way less and less when it is pulled down, away from its exit. */
export function dragOffsetFor(axis: SwipeAxis, offset: number, limit: number): number {
  'worklet';
  return axis === 'x' || offset <= 0 ? offset : rubberBand(offset, limit);
}

/**
 * Where a released toast leaves, or null when it goes back to its place. A fast flick counts more than the position.
 */
export function swipeExitFor(axis: SwipeAxis, offset: number, velocity: number, size: number): SwipeExit | null {
  'worklet';
  const projected = offset + velocity * PROJECTION_SECONDS;
  if (axis === 'y') return projected < -size / 2 || velocity < -DISMISS_VELOCITY ? 'up' : null;
  if (Math.abs(velocity) > DISMISS_VELOCITY) return velocity > 0 ? 'right' : 'left';
  if (Math.abs(projected) > size / 2) return projected > 0 ? 'right' : 'left';
  return null;
}

/** How far a toast moves to be off the screen. */
export function swipeTravelFor(axis: SwipeAxis, top: number, height: number, width: number): number {
  'worklet';
  return axis === 'x' ? width : top + height;
}

export function summaryDotsFor(count: number): { dots: number; overflow: number } {
  return { dots: clamp(count, 0, SUMMARY_DOTS_MAX), overflow: Math.max(0, count - SUMMARY_DOTS_MAX) };
}

function hasIslandFor(topInset: number): boolean {
  return topInset >= ISLAND_INSET_MIN;
}

export function islandFor(topInset: number, screenWidth: number): Rect | null {
  if (!hasIslandFor(topInset)) return null;
  return {
    x: (screenWidth - ISLAND_WIDTH) / 2,
    y: ISLAND_TOP + topInset - ISLAND_INSET_MIN,
    width: ISLAND_WIDTH,
    height: ISLAND_HEIGHT,
  };
}

/** The card's side margins equal the island's distance from the top. */
export function islandCardFor(island: Rect, screenWidth: number, cardHeight: number): Rect {
  'worklet';
  return { x: island.y, y: island.y - ISLAND_CARD_LIFT, width: screenWidth - 2 * island.y, height: cardHeight };
}

/** Where a card's content begins: distance from the top of the grown card, so that it lies below the island. */
export function islandContentTopFor(): number {
  return ISLAND_CARD_LIFT + ISLAND_HEIGHT + ISLAND_CONTENT_GAP;
}

export function islandContentOpacityFor(progress: number): number {
  'worklet';
  return clamp((progress - ISLAND_CONTENT_FADE_FROM) / (1 - ISLAND_CONTENT_FADE_FROM), 0, 1);
}

/** How much of the card is left while a swipe pushes it back into the island. */
export function islandExpansionFor(offset: number, travel: number): number {
  'worklet';
  return offset >= 0 || travel <= 0 ? 1 : Math.max(0, 1 + offset / travel);
}

/** The shape of a toast growing from the island (`t` = 0) to a card (1). A pull down makes it `extraBottom` taller. */
export function islandMorphFor(from: Rect, to: Rect, t: number, extraBottom = 0): Rect & { radius: number } {
  'worklet';
  const mix = (a: number, b: number) => a + (b - a) * t;
  const x = mix(from.x, to.x);
  const y = mix(from.y, to.y);
  const width = Math.max(0, mix(from.x + from.width, to.x + to.width) - x);
  const height = Math.max(0, mix(from.y + from.height, to.y + to.height) + extraBottom - y);
  const pill = from.height / 2;
  const radius = Math.min(pill + (ISLAND_CARD_RADIUS - pill) * clamp(t, 0, 1), width / 2, height / 2);
  return { x, y, width, height, radius };
}

export function islandSwipeTravelFor(island: Rect, card: Rect): number {
  'worklet';
  return card.y + card.height - (island.y + island.height);
}
