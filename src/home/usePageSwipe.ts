import { usePanGesture } from 'react-native-gesture-handler';
import { type SharedValue, useSharedValue, withSpring } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { PAGER_SPRING_CONFIG, SCREEN_WIDTH } from '../ui/uiConstants';
import { pagerReleaseVelocity } from './releaseVelocity';

const FLING_VELOCITY = 400;

interface DayStrip {
  /** The horizontal offset of the day pager's strip of pages. */
  strip: SharedValue<number>;
  /** 1 while pages may not turn. */
  denied: SharedValue<number>;
  onStart(): void;
  onSwipe(): void;
}

/**
 * A horizontal drag on a view that floats above the day pages, such as the Today button, turns the pages. The day pager
 * itself does not get the touches on such a view.
 */
export function usePageSwipe({ strip, denied, onStart, onSwipe }: DayStrip) {
  const from = useSharedValue(0);
  return usePanGesture({
    activeOffsetX: [-10, 10],
    failOffsetY: [-10, 10],
    onActivate: () => {
      from.set(strip.get());
      scheduleOnRN(onStart);
    },
    onUpdate: ({ translationX }) => {
      if (denied.get() !== 1) strip.set(from.get() + translationX);
    },
    onDeactivate: ({ velocityX }) => {
      if (denied.get() === 1) return;
      const at = strip.get();
      const flung = Math.abs(velocityX) > FLING_VELOCITY ? (Math.sign(velocityX) * SCREEN_WIDTH) / 2 : 0;
      const page = Math.round((at + flung) / SCREEN_WIDTH);
      const target = page * SCREEN_WIDTH;
      if (page !== Math.round(from.get() / SCREEN_WIDTH)) scheduleOnRN(onSwipe);
      const velocity = pagerReleaseVelocity(velocityX, at, target, PAGER_SPRING_CONFIG);
      strip.set(withSpring(target, { ...PAGER_SPRING_CONFIG, overshootClamping: true, velocity }));
    },
  });
}
