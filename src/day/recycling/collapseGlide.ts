import { type RefObject, useState } from 'react';
import { cancelAnimation, useAnimatedReaction, useSharedValue, withTiming } from 'react-native-reanimated';
import { COLLAPSE_TIMING } from '../../daylist/rowMotion';
import type { Surface } from '../../platform/listSurface';
import type { DayRows } from '../dayRows';
import { collapseScrollTarget } from './cellFolds';

/** When folding rows would leave the page scrolled past its new end, scrolls it back to that end as they fold. */
export function useCollapseGlide(page: DayRows, surface: RefObject<Surface | null>) {
  const { listScrollOffsetY, contentHeight, containerHeight } = page;
  const glideYSV = useSharedValue(0);
  const glidingSV = useSharedValue(false);
  useAnimatedReaction(
    () => glideYSV.get(),
    (offset, previous) => {
      if (glidingSV.get() && offset !== previous) surface.current?.scrollTo(offset, false);
    },
  );
  const [glide] = useState(() => ({
    start(removedHeight: number) {
      const offset = listScrollOffsetY.get();
      const sizes = { contentHeight: contentHeight.get(), viewport: containerHeight.get() };
      const target = collapseScrollTarget({ offset, removedHeight, ...sizes });
      if (target === null) return;
      glideYSV.set(offset);
      glidingSV.set(true);
      glideYSV.set(
        withTiming(target, COLLAPSE_TIMING, () => {
          glidingSV.set(false);
        }),
      );
    },
    /** Stops the animation. Call it when a finger touches the page, which then scrolls with the finger. */
    stop() {
      if (!glidingSV.get()) return;
      glidingSV.set(false);
      cancelAnimation(glideYSV);
    },
  }));
  return glide;
}
