import { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { SPRING_SNAPPY } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';

const PRESS_SCALE = 0.96;

/** What the header's own buttons do under the finger in place of dimming. */
export function usePressShrink() {
  const press = useSharedValue(0);
  const reduceMotion = useReduceMotion();
  const shrink = useAnimatedStyle(() => ({
    transform: [{ scale: reduceMotion ? 1 : 1 - (1 - PRESS_SCALE) * press.get() }],
  }));
  return {
    shrink,
    onPressIn: () => press.set(withSpring(1, SPRING_SNAPPY)),
    onPressOut: () => press.set(withSpring(0, SPRING_SNAPPY)),
  };
}
