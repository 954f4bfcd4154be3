import {
  Easing,
  makeMutable,
  ReduceMotion,
  type SharedValue,
  withDelay,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { clamp01 } from '../lib/rubberBand';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { enterSlot } from './rowArrivalMotion';
import {
  DRAG_LIFT_FADE,
  DRAG_LIFT_MS,
  DRAG_LIFT_SCALE,
  FOLD_FADE_MS,
  FOLD_FADE_RATE,
  FOLD_GAP_MS,
  FOLD_SCALE,
  LEAVE_FADE_MS,
} from './rowMetrics';

/** The animated values of a row: its position and its look. They last for as long as the list draws the row. */
export interface RowMotion {
  /** The row's top, measured from the top of the first slot. */
  y: SharedValue<number>;
  /** The row's opacity. Values below 0 count as 0. */
  shown: SharedValue<number>;
  scale: SharedValue<number>;
}

/** Rows make room for a dragged one with this spring, and the dropped row lands with it. */
export const DRAG_SPRING = { damping: 20, stiffness: 200, mass: 0.5 };
/** Rows close a gap, or open one, in this time. */
export const COLLAPSE_TIMING = { duration: FOLD_GAP_MS, easing: Easing.inOut(Easing.cubic) };
export const FADE_TIMING = { duration: FOLD_FADE_MS, easing: Easing.out(Easing.cubic) };
export const LAND_TIMING = { duration: FOLD_GAP_MS, easing: Easing.out(Easing.cubic) };

export function motionAt(slot: number): RowMotion {
  return { y: makeMutable(slot * ROW_HEIGHT), shown: makeMutable(1), scale: makeMutable(1) };
}

/**
 * A row at rest has no transform and is fully opaque. Otherwise each row would get a compositor layer of its own, and
 * moving a page with so many layers is slow.
 */
export function rowMotionStyle({ y, shown, scale }: RowMotion) {
  'worklet';
  const size = scale.get();
  return { top: y.get(), opacity: Math.max(0, shown.get()), transform: size === 1 ? [] : [{ scale: size }] };
}

/** Fades run even with reduced motion: they move nothing, and still show what has changed. */
const fadeTo = (opacity: number, duration: number, reduceMotion: boolean) =>
  withTiming(opacity, { duration: reduceMotion ? SHORT_FADE.duration : duration, reduceMotion: ReduceMotion.Never });

export function standAt(motion: RowMotion, slot: number): void {
  motion.y.set(slot * ROW_HEIGHT);
  motion.shown.set(1);
  motion.scale.set(1);
}

/** How rows that are already in the list get to their new slots. "still" means without animation. */
export type Travel = 'still' | 'close' | 'settle' | 'drag';

export function travelTo({ y }: RowMotion, slot: number, travel: Travel): void {
  const top = slot * ROW_HEIGHT;
  if (travel === 'still' || y.get() === top) y.set(top);
  else if (travel === 'close') y.set(withTiming(top, COLLAPSE_TIMING));
  else y.set(withSpring(top, travel === 'drag' ? DRAG_SPRING : SPRING_SETTLE));
}

/** How new rows appear in the list. "still" means without animation. */
export type Entrance = 'still' | 'fade' | 'rise';

export function enterAt(motion: RowMotion, slot: number, entrance: Entrance, reduceMotion: boolean): void {
  standAt(motion, slot);
  if (entrance === 'rise') enterSlot(motion.y, motion.shown, reduceMotion, slot * ROW_HEIGHT);
  if (entrance !== 'fade') return;
  motion.shown.set(0);
  motion.shown.set(fadeTo(1, FOLD_GAP_MS, reduceMotion));
}

/** Keeps a row that was already animating out. It fades back in from its present opacity. */
export function comeBack(motion: RowMotion, slot: number, travel: Travel, reduceMotion: boolean): void {
  travelTo(motion, slot, reduceMotion ? 'still' : travel);
  motion.shown.set(fadeTo(1, LEAVE_FADE_MS, reduceMotion));
  motion.scale.set(withTiming(1, { duration: LEAVE_FADE_MS }));
}

/** Moves the row to another slot, but not across the rows between: it folds away, and then appears in the new slot. */
export function moveUnseen(motion: RowMotion, slot: number, reduceMotion: boolean): void {
  if (reduceMotion) {
    enterAt(motion, slot, 'fade', true);
    return;
  }
  const rest = FOLD_GAP_MS - FOLD_FADE_MS;
  const foldTo = (end: number) =>
    withSequence(withTiming(end, FADE_TIMING), withDelay(rest, withTiming(1, LAND_TIMING)));
  motion.shown.set(foldTo(1 - FOLD_FADE_RATE));
  motion.scale.set(foldTo(FOLD_SCALE));
  motion.y.set(withDelay(FOLD_GAP_MS, withTiming(slot * ROW_HEIGHT, { duration: 0 })));
}

/**
 * How rows leave: a completed row folds, rows that are hidden together fade in place, and a deleted row fades faster.
 */
export type Exit = 'fold' | 'fade' | 'leave';

export function leave({ shown, scale }: RowMotion, exit: Exit, reduceMotion: boolean): void {
  if (exit === 'fold' && !reduceMotion) {
    shown.set(withTiming(1 - FOLD_FADE_RATE, FADE_TIMING));
    scale.set(withTiming(FOLD_SCALE, FADE_TIMING));
  } else {
    shown.set(fadeTo(0, exit === 'leave' ? LEAVE_FADE_MS : FOLD_FADE_MS, reduceMotion));
  }
}

/** The style of a row that is animating out, at a `progress` of 0 to 1. From 0.72 on the row is invisible. */
export function exitCellStyle(offsetY: number, progress: number) {
  'worklet';
  return {
    opacity: clamp01(1 - FOLD_FADE_RATE * progress),
    transform: [{ translateY: offsetY }, { scale: 1 - (1 - FOLD_SCALE) * progress }],
  };
}

export function lift({ shown, scale }: RowMotion, isLifted: boolean): void {
  const timing = { duration: DRAG_LIFT_MS, easing: Easing.out(Easing.quad) };
  shown.set(withTiming(isLifted ? 1 - DRAG_LIFT_FADE : 1, timing));
  scale.set(withTiming(isLifted ? 1 + DRAG_LIFT_SCALE : 1, timing));
}
