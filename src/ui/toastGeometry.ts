import { clamp, rubberBand } from '../lib/rubberBand';

export const TOAST_MARGIN = 10;
/** Below the top inset. */
const TOAST_TOP_GAP = 4;
export const TOAST_RADIUS = 22;
export const TOAST_MIN_HEIGHT = 56;
/** Travel before a touch becomes a drag. */
export const DRAG_SLOP = 6;
/** How much of the release velocity counts as travel when a swipe is judged. */
const PROJECTION_SECONDS = 0.2;
/** Points a second; a flick this fast dismisses from anywhere. */
const DISMISS_VELOCITY = 800;
export const REDUCED_FADE_MS = 150;

export const SUMMARY_HERO_SIZE = 48;
export const SUMMARY_DOT_SIZE = 12;
export const SUMMARY_DOT_GAP = 8;
const SUMMARY_DOTS_MAX = 8;
export const SUMMARY_STAGGER_MS = 30;
export const SUMMARY_BEAT_HOLD_MS = 120;
export const SUMMARY_HOLD_MS = 8000;

export const SUMMARY_RADIUS = 44;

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

/** The card covers the home screen's header and calendar. */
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

/** Where a released toast leaves, or null when it goes back to its place. A flick wins over the position. */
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
