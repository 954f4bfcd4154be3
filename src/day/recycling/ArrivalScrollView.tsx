import { type ComponentRef, createContext, type Ref, useContext, useLayoutEffect } from 'react';
import Animated, { type AnimatedScrollViewProps } from 'react-native-reanimated';
import type { ScrollHold } from '../../daylist/scrollHold';
import { extraStyle } from '../../daylist/styleExtras';
import type { Surface } from '../../platform/listSurface';

/** Passes the list's `ScrollHold`, which keeps rows in place when others arrive, to the content of the scroll view. */
export const ScrollHoldContext = createContext<ScrollHold | null>(null);

/** Gives the `ScrollHold` from the context a function that scrolls this list without animation. */
export function ScrollHoldAnchor({ surface }: { surface: () => Surface | null }) {
  const hold = useContext(ScrollHoldContext);
  useLayoutEffect(() => {
    if (!hold) return;
    const setAnchorY: ScrollHold['setAnchorY'] = (next) =>
      surface()?.scrollTo(next(surface()?.scroll()?.offset ?? 0), false);
    hold.setAnchorY = setAnchorY;
    return () => {
      if (hold.setAnchorY === setAnchorY) hold.setAnchorY = null;
    };
  }, [hold, surface]);
  return null;
}

interface ArrivalScrollViewProps extends AnimatedScrollViewProps {
  ref?: Ref<ComponentRef<typeof Animated.ScrollView>>;
}

/**
 * A scroll view that turns off the browser's scroll anchoring. `ScrollHold` already keeps the rows in place, and with
 * both, the page would scroll twice as far.
 */
export function ArrivalScrollView({ style, ...props }: ArrivalScrollViewProps) {
  return <Animated.ScrollView {...props} style={[style, unanchored]} />;
}
/** The gesture package recognises scroll views by this name. */
ArrivalScrollView.displayName = 'ScrollView';

const unanchored = extraStyle({ overflowAnchor: 'none' });
