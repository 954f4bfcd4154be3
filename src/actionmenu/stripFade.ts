import { type RefObject, useEffect } from 'react';
import {
  cancelAnimation,
  Easing,
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  type WithTimingConfig,
  withDelay,
  withTiming,
} from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import { SPRING_SETTLE, springFromRest, springSettleMs } from '../ui/motion';
import { pillsSessionLive, sessionMotion } from '../ui/sessionMotion';
import { useReduceMotion } from '../ui/useReduceMotion';

// The strips of photos and people above the composer appear and disappear with the writing session. When a strip opens
// together with the session, its items arrive one by one.

/** For this long after a writing session begins the composer still moves, so strips wait before they fade in. */
const STRIP_FADE_IN_DELAY_MS = 200;
const STRIP_OPEN_WINDOW_MS = 1200;
const STRIP_ARRIVAL_STAGGER_MS = 30;
/** From the eighth item on, all arrive together. */
const STRIP_ARRIVAL_STAGGERED = 8;
const STRIP_ARRIVAL_RISE = 12;
const STRIP_ARRIVAL_SPRING = SPRING_SETTLE;
const STRIP_ARRIVAL_SETTLE_MS = Math.ceil(springSettleMs(STRIP_ARRIVAL_SPRING));
/** How long it takes until all items of a strip have arrived in their places. */
const STRIP_ARRIVAL_DONE_MS = (STRIP_ARRIVAL_STAGGERED - 1) * STRIP_ARRIVAL_STAGGER_MS + STRIP_ARRIVAL_SETTLE_MS;
const HIDDEN_BELOW = 0.02;

function stripFadeInDelay(sinceSessionStart: number): number {
  return sinceSessionStart >= 0 ? Math.max(0, STRIP_FADE_IN_DELAY_MS - sinceSessionStart) : 0;
}

function stripOpensStaggered(of: { reduceMotion: boolean; hidden: boolean; sinceSessionStart: number }): boolean {
  const { reduceMotion, hidden, sinceSessionStart } = of;
  return !reduceMotion && hidden && sinceSessionStart >= 0 && sinceSessionStart < STRIP_OPEN_WINDOW_MS;
}

/** How far an item of the strip has arrived, from 0 to 1. As its spring overshoots, the value can exceed 1. */
export function stripItemArrival(clock: number, index: number): number {
  'worklet';
  const ms = clock - clamp(index, 0, STRIP_ARRIVAL_STAGGERED - 1) * STRIP_ARRIVAL_STAGGER_MS;
  return ms >= STRIP_ARRIVAL_SETTLE_MS ? 1 : springFromRest(STRIP_ARRIVAL_SPRING, ms);
}

export function stripItemOpacity(arrived: number): number {
  'worklet';
  return clamp(arrived, 0, 1);
}

export function stripItemRise(arrived: number): number {
  'worklet';
  return (1 - arrived) * STRIP_ARRIVAL_RISE;
}

/** The clock, in milliseconds, that drives the arrival of a strip's items. At 0, all of them are invisible. */
export const useStripArrival = () => useSharedValue(0);

export function useStripItemArrival(arrival: SharedValue<number>, index: number) {
  return useAnimatedStyle(() => {
    const arrived = stripItemArrival(arrival.get(), index);
    return { opacity: stripItemOpacity(arrived), transform: [{ translateY: stripItemRise(arrived) }] };
  }, [arrival, index]);
}

/** Fades the strip out, then resets the clock of its items' arrival, so that the next items begin invisible. */
function fadeAway(fadeSV: SharedValue<number>, timing: WithTimingConfig, arrival: SharedValue<number> | null): void {
  'worklet';
  const rest = (finished?: boolean) => {
    'worklet';
    if (finished) arrival?.set(0);
  };
  fadeSV.set(withTiming(0, timing, rest));
}

/**
 * The strip's opacity, 0 to 1. `arrivedTogether` is set to true when the strip opens together with the writing session.
 * The strip then shows at once, and its items arrive one by one.
 */
export function useStripFade(
  shown: boolean,
  fadeIn: WithTimingConfig,
  fadeOut: WithTimingConfig,
  arrival: SharedValue<number> | null,
  arrivedTogether?: RefObject<boolean>,
): SharedValue<number> {
  const reduceMotion = useReduceMotion();
  const fadeSV = useSharedValue(0);
  const sessionStartSV = useSharedValue(0);
  // Starts with the current state, since the writing session may have begun before this strip was mounted.
  const leavingSV = useSharedValue(!pillsSessionLive(sessionMotion));

  useAnimatedReaction(
    () => pillsSessionLive(sessionMotion),
    (live, before) => {
      if (before === null || live === before) return;
      leavingSV.set(!live);
      if (live) sessionStartSV.set(Date.now());
      else fadeAway(fadeSV, fadeOut, arrival);
    },
  );

  useEffect(() => {
    if (arrivedTogether) arrivedTogether.current = false;
    const live = pillsSessionLive(sessionMotion);
    if (!shown) {
      // If the writing session has ended, the strip is already fading out.
      if (live || !leavingSV.get()) fadeAway(fadeSV, fadeOut, arrival);
      return;
    }
    if (!live) return;

    const sinceSessionStart = leavingSV.get() ? 0 : Date.now() - sessionStartSV.get();
    const delay = stripFadeInDelay(sinceSessionStart);
    const hidden = fadeSV.get() < HIDDEN_BELOW;
    if (arrival && stripOpensStaggered({ reduceMotion, hidden, sinceSessionStart })) {
      cancelAnimation(arrival);
      arrival.set(-delay);
      const duration = delay + STRIP_ARRIVAL_DONE_MS;
      arrival.set(withTiming(STRIP_ARRIVAL_DONE_MS, { duration, easing: Easing.linear }));
      cancelAnimation(fadeSV);
      fadeSV.set(1);
      if (arrivedTogether) arrivedTogether.current = true;
      return;
    }
    arrival?.set(STRIP_ARRIVAL_DONE_MS);
    fadeSV.set(withDelay(delay, withTiming(1, fadeIn)));
  }, [shown, fadeIn, fadeOut, arrival, arrivedTogether, reduceMotion, fadeSV, sessionStartSV, leavingSV]);
  return fadeSV;
}
