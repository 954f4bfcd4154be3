import { memo, useCallback, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector, useTapGesture } from 'react-native-gesture-handler';
import Animated, {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import { TAP_MAX_TRAVEL } from '../daylist/rowMetrics';
import { Filters } from '../lists/Filters';
import type { ListFilter } from '../lists/slidingIndicator';
import { composerSessionOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { FollowingPart } from '../ui/FollowingPart';
import type { AnyGesture } from '../ui/gestureTypes';
import { LANDING, landingStyle } from '../ui/layer';
import { Portal } from '../ui/portal';
import { pillsSessionLive, sessionMotion } from '../ui/sessionMotion';
import { CALENDAR_COLLAPSE_DISTANCE, SCREEN_WIDTH } from '../ui/uiConstants';
import { composerGrowthSV, dayPagesWaySV, filterPillsYSV, sheetDragSV } from '../ui/uiSharedValues';
import { usePillsSeat } from './usePillsSeat';

/** How long the list pills take to leave their place under the calendar. */
export const PILLS_LEAVE_MS = 300;
const MEASURE_DELAY_MS = 50;

export interface TeleportedFiltersProps {
  dateString: string;
  filterList: readonly ListFilter[];
  filterSwipeProgress?: SharedValue<number>;
  collapseProgress?: SharedValue<number>;
  pagerGesture?: AnyGesture;
  sheetCatchGesture?: AnyGesture;
  tapGesture: AnyGesture;
}

/** The list pills, in a layer above the day pages: under the calendar, or on the composer while the user writes. */
export const TeleportedFilters = memo(function TeleportedFilters(props: TeleportedFiltersProps) {
  const { collapseProgress, tapGesture, pagerGesture } = props;
  const shouldTeleport = useSelector((state: RootState) => composerSessionOf(state.nonPersistent));
  const insets = useSafeAreaInsets();
  const place = useRef<View>(null);
  const isMeasured = useRef(false);
  const expandedY = useSharedValue(0);
  const hasMeasuredSV = useSharedValue(0);
  const wayToSeatSV = usePillsSeat(expandedY, collapseProgress, insets.bottom);

  const measureInline = useCallback(() => {
    place.current?.measureInWindow((_x, y, width) => {
      // A narrower width means that another screen or the year view covers the home screen and shrinks it. Such a
      // measurement is ignored. Half a point allows for rounding.
      if (width < SCREEN_WIDTH - 0.5) return;
      const fold = collapseProgress?.get() ?? 0;
      // While the calendar is folding, the measured place may belong to an earlier value of `fold`.
      if (fold !== 0 && fold !== 1) return;
      expandedY.set(y + fold * CALENDAR_COLLAPSE_DISTANCE);
      if (isMeasured.current) return;
      isMeasured.current = true;
      filterPillsYSV.set(y);
      hasMeasuredSV.set(1);
    });
  }, [expandedY, hasMeasuredSV, collapseProgress]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a top inset that is told late moves their place, whose size stays
  useEffect(() => {
    const timer = setTimeout(measureInline, MEASURE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [measureInline, insets.top]);
  useAnimatedReaction(
    () => collapseProgress?.get() ?? 0,
    (fold, before) => {
      const rests = fold === 0 || fold === 1;
      if (rests && before !== null && before !== 0 && before !== 1) scheduleOnRN(measureInline);
    },
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: measured again at each edge of a session
  useEffect(() => {
    if (isMeasured.current) measureInline();
  }, [shouldTeleport, measureInline]);

  const sessionTap = useTapGesture({
    enabled: shouldTeleport,
    maxDistance: TAP_MAX_TRAVEL,
    cancelsTouchesInView: false,
    block: pagerGesture ? [tapGesture, pagerGesture] : tapGesture,
  });
  const shownY = useDerivedValue(() => filterPillsYSV.get() + sheetDragSV.get() - composerGrowthSV.get());
  const motion = useAnimatedStyle(() => ({
    opacity: hasMeasuredSV.get(),
    transform: [{ translateY: shownY.get() }],
  }));
  /** Where the pills rest after a writing session, once the calendar is folded or open as it was before the session. */
  const homeY = useDerivedValue(() => {
    const fold = Math.min(1, collapseProgress?.get() ?? 0);
    const way = dayPagesWaySV.get() / CALENDAR_COLLAPSE_DISTANCE;
    // `way`, how far the calendar still has to fold, may be a frame old. Rounding corrects the sum, as the calendar
    // always ends up fully open or folded.
    return expandedY.get() - (way ? Math.round(fold + way) : fold) * CALENDAR_COLLAPSE_DISTANCE;
  });
  const landing = useAnimatedStyle(() =>
    landingStyle({ y: pillsSessionLive(sessionMotion) ? wayToSeatSV.get() : homeY.get() - shownY.get() }),
  );

  return (
    <>
      <View ref={place} style={styles.place} onLayout={measureInline} />
      <Portal host="editing-overlay">
        <Animated.View style={[styles.bar, motion]} pointerEvents="box-none">
          <GestureDetector gesture={sessionTap} touchAction="pan-x">
            <View>
              <FollowingPart>
                <Filters
                  dateString={props.dateString}
                  filterList={props.filterList}
                  filterSwipeProgress={props.filterSwipeProgress}
                  pagerGesture={shouldTeleport ? undefined : pagerGesture}
                  sheetCatchGesture={shouldTeleport ? props.sheetCatchGesture : undefined}
                />
              </FollowingPart>
            </View>
          </GestureDetector>
          <Animated.View style={[StyleSheet.absoluteFill, landing]} {...LANDING} />
        </Animated.View>
      </Portal>
    </>
  );
});

const styles = StyleSheet.create({
  place: { height: 0 },
  bar: { position: 'absolute', top: 0, left: 0, right: 0 },
});
