import { type SharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { ARRIVAL_RISE } from './rowMetrics';

const FADE_SPRING = { ...SPRING_SETTLE, overshootClamping: true };

/** Animates a new row into its slot. `rest` is the value that `offset` has once the row is in place. */
export function enterSlot(
  offset: SharedValue<number>,
  fade: SharedValue<number>,
  reduceMotion: boolean,
  rest = 0,
): void {
  'worklet';
  fade.set(0);
  if (reduceMotion) {
    offset.set(rest);
    // A fade moves nothing, so it plays even with reduced motion.
    fade.set(withTiming(1, SHORT_FADE));
    return;
  }
  offset.set(rest + ARRIVAL_RISE);
  offset.set(withSpring(rest, SPRING_SETTLE));
  fade.set(withSpring(1, FADE_SPRING));
}
