import {
  type ComponentRef,
  type ComponentType,
  createContext,
  memo,
  type ReactNode,
  type RefObject,
  useRef,
  useState,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated, { type AnimatedScrollViewProps, useAnimatedScrollHandler } from 'react-native-reanimated';
import { scrollOffsetForIndex } from '../daylist/rowGeometry';
import { Slot } from '../ui/Slot';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../ui/uiConstants';
import { DayListChrome } from './DayListChrome';
import type { useDayListPage } from './useDayListPage';

type Page = ReturnType<typeof useDayListPage>;
type ScrollHandle = ComponentRef<typeof Animated.ScrollView>;

/** What stands in the scrolled page. */
const PageContent = createContext<ReactNode>(null);

interface PageScrollerProps
  extends Pick<
    Page,
    'scrollGesture' | 'contentContainerStyle' | 'onListScroll' | 'onContentSizeChange' | 'refreshControl'
  > {
  scroll: RefObject<ScrollHandle | null>;
  isHeld: boolean;
  ScrollView?: ComponentType<AnimatedScrollViewProps & { ref?: RefObject<ScrollHandle | null> }>;
}

/** What the page's rows scroll in. Another row does not draw it anew. */
const PageScroller = memo(function PageScroller(props: PageScrollerProps) {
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

/** How the page is scrolled by its own code. */
export function usePageScroll(page: Page) {
  const scroll = useRef<ScrollHandle>(null);
  const { containerHeightRef } = page;
  const [commands] = useState(() => {
    const scrollToOffset = (y: number, animated: boolean) => scroll.current?.scrollTo({ y, animated });
    return {
      scrollToOffset,
      scrollToIndex(index: number, viewPosition: number) {
        const viewport = containerHeightRef.current;
        const place = { index, rowHeight: ROW_HEIGHT, headerOffset: FILTERS_HEIGHT, viewport, viewPosition };
        const offset = scrollOffsetForIndex(place);
        if (offset !== null) scrollToOffset(offset, true);
      },
      // At once where the view can be told directly; the next drawing says the same.
      setScrollEnabled: (scrollEnabled: boolean) => scroll.current?.setNativeProps?.({ scrollEnabled }),
    };
  });
  return { scroll, commands };
}

interface PageFrameProps extends Pick<PageScrollerProps, 'scroll' | 'ScrollView'> {
  page: Page;
  pageRef: RefObject<View | null>;
  /** What scrolls. */
  children: ReactNode;
  /** Laid over it, below the chrome. */
  over?: ReactNode;
}

/** One day page around its rows. */
export function PageFrame({ page, pageRef, scroll, ScrollView, children, over }: PageFrameProps) {
  const { containerHeight, containerHeightRef } = page;
  return (
    <View
      ref={pageRef}
      style={styles.page}
      onLayout={({ nativeEvent }) => {
        containerHeight.set(nativeEvent.layout.height);
        containerHeightRef.current = nativeEvent.layout.height;
      }}
    >
      <PageContent value={children}>
        <PageScroller
          scroll={scroll}
          scrollGesture={page.scrollGesture}
          contentContainerStyle={page.contentContainerStyle}
          isHeld={page.isFocusSessionActive}
          onListScroll={page.onListScroll}
          onContentSizeChange={page.onContentSizeChange}
          refreshControl={page.refreshControl}
          ScrollView={ScrollView}
        />
      </PageContent>
      {over}
      <DayListChrome chrome={page.chrome} />
    </View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });
