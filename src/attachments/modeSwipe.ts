import { ReduceMotion } from 'react-native-reanimated';
import { rubberBand as bandTravel } from '../lib/rubberBand';
import { SPRING_SETTLE } from '../ui/motion';

// The camera's mode is a place between 0, photo, and 1, video. Past either end it stretches.

/** Points sideways that begin a swipe; as many up or down make it none. */
export const MODE_SWIPE_SLOP = 12;
/** Seconds for which a released swipe is thought to go on. */
const MODE_PROJECTION_S = 0.2;
/** Each half of what stands in for the slide where motion is reduced, and so runs in spite of that setting. */
export const MODE_HALF_FADE = { duration: 75, reduceMotion: ReduceMotion.Never };
export const MODE_SPRING = { ...SPRING_SETTLE, overshootClamping: true };

/** How far the words show past an end for a finger that is `over` points past it. */
function rubberBand(over: number, dimension: number): number {
  'worklet';
  return dimension > 0 && over > 0 ? bandTravel(over, dimension) : 0;
}

/** `span`: the points between the middles of the two words; 0 until they have been measured. */
export function modeUnderFinger(start: number, translationX: number, span: number): number {
  'worklet';
  if (!(span > 0)) return start;
  const place = start - translationX / span;
  if (place < 0) return -rubberBand(-place * span, span) / span;
  return place > 1 ? 1 + rubberBand((place - 1) * span, span) / span : place;
}

/** Points a second as modes a second. */
export function modeVelocity(velocityX: number, span: number): number {
  'worklet';
  return span > 0 ? -velocityX / span : 0;
}

/** The mode that a released swipe comes to rest on. */
export function modeSwipeTarget(value: number, velocity: number): 0 | 1 {
  'worklet';
  return value + velocity * MODE_PROJECTION_S >= 0.5 ? 1 : 0;
}
