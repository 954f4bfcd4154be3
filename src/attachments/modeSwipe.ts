import { ReduceMotion } from 'react-native-reanimated';
import { rubberBand as bandTravel } from '../lib/rubberBand';
import { SPRING_SETTLE } from '../ui/motion';

// The camera's mode is a position from 0 (photo) to 1 (video). A swipe past either end moves it a little beyond 0 or 1.

/** A swipe starts after this many points sideways. A touch that first moves as far up or down is no swipe. */
export const MODE_SWIPE_SLOP = 12;
/** A released swipe's position is predicted this many seconds ahead to decide which mode it chooses. */
const MODE_PROJECTION_S = 0.2;
/** With reduced motion the words for the modes fade and do not slide. So these fades must run despite that setting. */
export const MODE_HALF_FADE = { duration: 75, reduceMotion: ReduceMotion.Never };
export const MODE_SPRING = { ...SPRING_SETTLE, overshootClamping: true };

/** How far the words for the modes move when the finger pulls them `over` points past the first or last mode. */
function rubberBand(over: number, dimension: number): number {
  'worklet';
  return dimension > 0 && over > 0 ? bandTravel(over, dimension) : 0;
}

/** `span` is the distance between the centres of the words for the two modes; 0 until the words have been measured. */
export function modeUnderFinger(start: number, translationX: number, span: number): number {
  'worklet';
  if (!(span > 0)) return start;
  const place = start - translationX / span;
  if (place < 0) return -rubberBand(-place * span, span) / span;
  return place > 1 ? 1 + rubberBand((place - 1) * span, span) / span : place;
}

/** Converts a finger's speed in points a second into modes a second. */
export function modeVelocity(velocityX: number, span: number): number {
  'worklet';
  return span > 0 ? -velocityX / span : 0;
}

/** The mode that a released swipe comes to rest on. */
export function modeSwipeTarget(value: number, velocity: number): 0 | 1 {
  'worklet';
  return value + velocity * MODE_PROJECTION_S >= 0.5 ? 1 : 0;
}
