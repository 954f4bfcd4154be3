import { type ReactNode, useRef } from 'react';
import { type LayoutChangeEvent, StyleSheet } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle, useDerivedValue, withSpring } from 'react-native-reanimated';
import { darkTheme } from './colorThemes';
import { SPRING_SETTLE } from './motion';
import {
  ISLAND_CONTENT_BLUR,
  ISLAND_CONTENT_SCALE_FROM,
  ISLAND_FILL,
  islandCardFor,
  islandContentOpacityFor,
  islandExpansionFor,
  islandMorphFor,
  islandSwipeTravelFor,
  type Rect,
  type SwipeAxis,
} from './toastGeometry';
import { SCREEN_WIDTH } from './uiConstants';

const { text, textDim, accent, red } = darkTheme.colors;
/** The island is always black, so toasts on it use the dark theme's colours in both themes. */
export const ON_ISLAND = {
  isOnIsland: true,
  surfaceColor: ISLAND_FILL,
  inkColor: text,
  mutedInkColor: textDim,
  brandColor: accent,
  dangerColor: red,
};

export function islandTravelFor(island: Rect, height: number): number {
  'worklet';
  return islandSwipeTravelFor(island, islandCardFor(island, SCREEN_WIDTH, height));
}

interface ToastIslandProps {
  island: Rect;
  /** How far the toast has appeared: runs from 0 to 1 when it comes, and back to 0 when it leaves. */
  shownSV: SharedValue<number>;
  /** How far the finger has dragged the toast. */
  offsetSV: SharedValue<number>;
  axisSV: SharedValue<SwipeAxis>;
  heightSV: SharedValue<number>;
  /** Whether the toast fades in place instead of growing. */
  reduceMotion: boolean;
  children: ReactNode;
}

/** A toast that grows out of the island. A swipe up, left or right pushes the toast back into the island. */
export function ToastIsland(props: ToastIslandProps) {
  const { island, shownSV, offsetSV, axisSV, heightSV, reduceMotion, children } = props;
  const isLaidOut = useRef(false);
  const onLayout = ({ nativeEvent }: LayoutChangeEvent) => {
    const { height } = nativeEvent.layout;
    // The content may change while the toast is shown: its height then changes smoothly.
    heightSV.set(isLaidOut.current ? withSpring(height, SPRING_SETTLE) : height);
    isLaidOut.current = true;
  };
  const grownSV = useDerivedValue(() => {
    const offset = offsetSV.get();
    const left =
      axisSV.get() === 'x'
        ? islandExpansionFor(-Math.abs(offset), SCREEN_WIDTH)
        : islandExpansionFor(offset, islandTravelFor(island, heightSV.get()));
    return reduceMotion ? left : left * shownSV.get();
  });
  const shape = useAnimatedStyle(() => {
    const card = islandCardFor(island, SCREEN_WIDTH, heightSV.get());
    const pulled = axisSV.get() === 'y' ? Math.max(0, offsetSV.get()) : 0;
    const { x, y, width, height, radius } = islandMorphFor(island, card, grownSV.get(), pulled);
    return { opacity: reduceMotion ? shownSV.get() : 1, left: x, top: y, width, height, borderRadius: radius };
  });
  const content = useAnimatedStyle(() => {
    const shown = islandContentOpacityFor(grownSV.get());
    return {
      opacity: shown,
      transform: [{ scale: ISLAND_CONTENT_SCALE_FROM + (1 - ISLAND_CONTENT_SCALE_FROM) * shown }],
      filter: shown < 1 ? `blur(${(1 - shown) * ISLAND_CONTENT_BLUR}px)` : 'none',
    };
  });

  const { width } = islandCardFor(island, SCREEN_WIDTH, 0);
  return (
    <Animated.View style={[styles.shape, shape]}>
      <Animated.View style={[styles.content, { width, marginLeft: -width / 2 }, content]} onLayout={onLayout}>
        {children}
      </Animated.View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  shape: { position: 'absolute', overflow: 'hidden', backgroundColor: ISLAND_FILL },
  content: { position: 'absolute', top: 0, left: '50%' },
});
