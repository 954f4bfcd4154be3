import { useEffect } from 'react';
import { type SharedValue, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { SHORT_FADE, SPRING_SNAPPY, type Spring } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';

interface Following {
  /** Where it begins; at the goal when left out. */
  from?: number;
  /** Pass a preset: another record starts the motion anew. */
  spring?: Spring;
  overshoots?: boolean;
}

/** An animated value that runs after a plain one. */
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
