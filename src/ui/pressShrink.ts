import { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { SPRING_SNAPPY, type Spring } from './motion';
import { useReduceMotion } from './useReduceMotion';

export const PRESS_SCALE = 0.96;
/** How small the round buttons beside the composer get while pressed, relative to their full size. */
export const MODE_PRESS_SCALE = 0.92;

/** Shrinks a button while it is pressed, instead of dimming it. `release` is the spring back to its full size. */
export function usePressShrink(scale = PRESS_SCALE, release: Spring = SPRING_SNAPPY) {
  const press = useSharedValue(0);
  const reduceMotion = useReduceMotion();
  const shrink = useAnimatedStyle(
    () => ({ transform: [{ scale: reduceMotion ? 1 : 1 - (1 - scale) * press.get() }] }),
    [reduceMotion, scale],
  );
  return {
    shrink,
    onPressIn: () => press.set(withSpring(1, SPRING_SNAPPY)),
    onPressOut: () => press.set(withSpring(0, release)),
  };
}
