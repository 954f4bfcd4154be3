import { type SharedValue, useAnimatedReaction, useSharedValue, withSpring } from 'react-native-reanimated';
import { SPRING_SNAPPY } from '../ui/motion';
import { wrapCurve } from './dayDotsGeometry';

export const DOT_WRAP_SPRING = { ...SPRING_SNAPPY, overshootClamping: true };

/** How far a day's dots are wrapped around the circle. Where the circle stands at first they are wrapped at once. */
export function useDotWrap(nearness: SharedValue<number>): SharedValue<number> {
  const wrap = useSharedValue(0);
  useAnimatedReaction(
    () => wrapCurve(nearness.get()),
    (target, previous) => {
      if (target === previous) return;
      wrap.set(previous === null ? target : withSpring(target, DOT_WRAP_SPRING));
    },
  );
  return wrap;
}
