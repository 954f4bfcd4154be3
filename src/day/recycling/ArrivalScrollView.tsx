import { type ComponentRef, createContext, type Ref, useContext, useLayoutEffect } from 'react';
import Animated, { type AnimatedScrollViewProps } from 'react-native-reanimated';
import type { ScrollHold } from '../../daylist/scrollHold';
import { extraStyle } from '../../daylist/styleExtras';
import type { Surface } from '../../platform/listSurface';

/** The hold of the list that stands in a scroll view. */
export const ScrollHoldContext = createContext<ScrollHold | null>(null);

/** Lets the hold around it scroll the page in which the surface stands, at once and from where it is. */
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

/** Only the hold keeps its rows in place: with the browser's own scroll anchoring the page would scroll twice as far. */
export function ArrivalScrollView({ style, ...props }: ArrivalScrollViewProps) {
  return <Animated.ScrollView {...props} style={[style, unanchored]} />;
}
/** By which gestures know that it scrolls, and leave the finger to it. */
ArrivalScrollView.displayName = 'ScrollView';

const unanchored = extraStyle({ overflowAnchor: 'none' });
