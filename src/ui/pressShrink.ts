import { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { SPRING_SNAPPY } from './motion';
import { useReduceMotion } from './useReduceMotion';

const PRESS_SCALE = 0.96;
/** Of the discs beside the composer. */
export const MODE_PRESS_SCALE = 0.92;

/** What some buttons do under the finger in place of dimming. */
export function usePressShrink(scale = PRESS_SCALE) {
  const press = useSharedValue(0);
  const reduceMotion = useReduceMotion();
  const shrink = useAnimatedStyle(
    () => ({ transform: [{ scale: reduceMotion ? 1 : 1 - (1 - scale) * press.get() }] }),
    [reduceMotion, scale],
  );
  return {
    shrink,
    onPressIn: () => press.set(withSpring(1, SPRING_SNAPPY)),
    onPressOut: () => press.set(withSpring(0, SPRING_SNAPPY)),
  };
}
