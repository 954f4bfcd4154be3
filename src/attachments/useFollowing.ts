import { useEffect } from 'react';
import { type SharedValue, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { SHORT_FADE, SPRING_SNAPPY, type Spring } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';

interface Following {
  /** The value to start from. By default that is the first goal, so nothing moves at first. */
  from?: number;
  /** Pass a constant: a new object at each render would restart the animation. */
  spring?: Spring;
  overshoots?: boolean;
}

/** An animated value that follows a plain number. */
export function useFollowing(
  goal: number,
  { from = goal, spring = SPRING_SNAPPY, overshoots = false }: Following = {},
): SharedValue<number> {
  const reducesMotion = useReduceMotion();
  const value = useSharedValue(from);
  useEffect(() => {
    const glide = reducesMotion
      ? withTiming(goal, SHORT_FADE)
      : withSpring(goal, { ...spring, overshootClamping: !overshoots });
    value.set(glide);
  }, [value, goal, spring, overshoots, reducesMotion]);
  return value;
}
