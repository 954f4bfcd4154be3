import { type ComponentRef, type ComponentType, createContext, memo, type ReactNode, type RefObject } from 'react';
import { StyleSheet } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated, { type AnimatedScrollViewProps, useAnimatedScrollHandler } from 'react-native-reanimated';
import { Slot } from '../ui/Slot';
import type { useDayListPage } from './useDayListPage';

export type ScrollHandle = ComponentRef<typeof Animated.ScrollView>;

/** What stands in the scrolled page. */
export const PageContent = createContext<ReactNode>(null);

interface PageScrollerProps
  extends Pick<
    ReturnType<typeof useDayListPage>,
    'scrollGesture' | 'contentContainerStyle' | 'onListScroll' | 'onContentSizeChange' | 'refreshControl'
  > {
  scroll: RefObject<ScrollHandle | null>;
  isHeld: boolean;
  ScrollView?: ComponentType<AnimatedScrollViewProps & { ref?: RefObject<ScrollHandle | null> }>;
}

/** What the page's rows scroll in. Another row does not draw it anew. */
export const PageScroller = memo(function PageScroller(props: PageScrollerProps) {
  const { onListScroll, ScrollView = Animated.ScrollView } = props;
  const onScroll = useAnimatedScrollHandler({ onScroll: (event) => onListScroll(event.contentOffset.y) });
  return (
    <GestureDetector gesture={props.scrollGesture} touchAction="pan-y">
      <ScrollView
        ref={props.scroll}
        style={styles.page}
        contentContainerStyle={props.contentContainerStyle}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="always"
        keyboardDismissMode="interactive"
        scrollEnabled={!props.isHeld}
        scrollEventThrottle={1}
        onScroll={onScroll}
        onContentSizeChange={props.onContentSizeChange}
        refreshControl={props.refreshControl}
      >
        <Slot content={PageContent} />
      </ScrollView>
    </GestureDetector>
  );
});

const styles = StyleSheet.create({ page: { flex: 1 } });
