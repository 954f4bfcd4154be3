import { useEffect } from 'react';
import { ReduceMotion, type SharedValue, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { SPRING_SNAPPY, type Spring } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';

/** Takes the place of springs where the system asks for less motion, and so runs in spite of its setting. */
export const CAMERA_FADE = { duration: 150, reduceMotion: ReduceMotion.Never };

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
      ? withTiming(goal, CAMERA_FADE)
      : withSpring(goal, { ...spring, overshootClamping: !overshoots });
    value.set(glide);
  }, [value, goal, spring, overshoots, reducesMotion]);
  return value;
}
