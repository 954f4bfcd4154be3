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

/** The content of the page's scroll view. */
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

/** The page's scroll view. Its content comes through a context, so a changed row does not re-render the scroll view. */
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

/** The ref of the page's scroll view, and the commands by which code scrolls it. */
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
      // Takes effect at once where the scroll view has `setNativeProps`. Otherwise the next render sets the same value.
      setScrollEnabled: (scrollEnabled: boolean) => scroll.current?.setNativeProps?.({ scrollEnabled }),
    };
  });
  return { scroll, commands };
}

interface PageFrameProps extends Pick<PageScrollerProps, 'scroll' | 'ScrollView'> {
  page: Page;
  pageRef: RefObject<View | null>;
  /** The page's rows, and what else scrolls with them. */
  children: ReactNode;
  /** Drawn over the scroll view, but below the hints and the fade at the top of the page. */
  over?: ReactNode;
}

/** A day page without its rows: the scroll view, the layers above it, and the measuring of its height. */
export function PageFrame({ page, pageRef, scroll, ScrollView, children, over }: PageFrameProps) {
  const { containerHeight, containerHeightRef, isTouchedRef } = page;
  return (
    <View
      ref={pageRef}
      style={styles.page}
      onLayout={({ nativeEvent }) => {
        containerHeight.set(nativeEvent.layout.height);
        containerHeightRef.current = nativeEvent.layout.height;
      }}
      onTouchStart={() => {
        isTouchedRef.current = true;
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
