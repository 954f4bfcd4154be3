import { type SharedValue, useSharedValue, withSpring } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { clamp } from '../lib/rubberBand';
import type { PagerSpring } from './InfinitePager';
import { pagerReleaseVelocity } from './releaseVelocity';

interface PageDrag {
  translate: SharedValue<number>;
  pageSize: SharedValue<number>;
  gesturesDisabled: SharedValue<boolean>;
  initialIndex: number;
  minIndex: number;
  maxIndex: number;
  bouncePct: number;
  flingVelocity: number;
  springConfig: PagerSpring;
  onSwipe?(): void;
}

/** A drag that moves the strip of pages, which comes to rest on one of them. The returned functions are worklets. */
export function usePageDrag(of: PageDrag) {
  const { translate, pageSize, gesturesDisabled, initialIndex, minIndex, maxIndex } = of;
  const { bouncePct, flingVelocity, springConfig, onSwipe } = of;
  const startTranslate = useSharedValue(0);
  return {
    begin: () => {
      'worklet';
      startTranslate.set(translate.get());
    },
    follow: (travel: number) => {
      'worklet';
      if (gesturesDisabled.get()) return;
      const size = pageSize.get();
      const raw = startTranslate.get() + travel;
      const page = initialIndex - raw / size;
      const over = clamp(page, minIndex, maxIndex) - page;
      translate.set(over ? raw - over * size + over * bouncePct * size : raw);
    },
    release: (velocityX: number) => {
      'worklet';
      const size = pageSize.get();
      if (!size) return;
      const isFling = !gesturesDisabled.get() && Math.abs(velocityX) > flingVelocity;
      const offset = isFling ? (Math.sign(velocityX) * size) / 2 : 0;
      const page = clamp(initialIndex - Math.round((translate.get() + offset) / size), minIndex, maxIndex);
      const from = initialIndex - Math.round(startTranslate.get() / size);
      if (page !== from && onSwipe) scheduleOnRN(onSwipe);
      const target = -(page - initialIndex) * size;
      const velocity = pagerReleaseVelocity(velocityX, translate.get(), target, springConfig);
      translate.set(withSpring(target, { ...springConfig, velocity }));
    },
  };
}
