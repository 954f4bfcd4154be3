import { useCallback, useState } from 'react';
import {
  Extrapolation,
  interpolate,
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { calendarStretchScale } from '../calendar/yearPinch';
import { calendarZoom, DEFAULT_YEAR_VARIANT, homePushBackScale, yearTileRect } from '../calendar/yearView';
import { clamp } from '../lib/rubberBand';
import { getState, getStore } from '../store/access';
import { countGesture, GESTURE } from '../store/gestures';
import { setCalendarCollapsed } from '../store/settingsSlice';
import {
  CALENDAR_CLIP_HEIGHT,
  CALENDAR_HEIGHT,
  CALENDAR_PADDING,
  SCREEN_HEIGHT,
  SCREEN_WIDTH,
  WEEK_ROW_HEIGHT,
} from '../ui/metrics';
import { DEFAULT_ANIMATION_CONFIG } from '../ui/motion';
import {
  menuGridFoldSV,
  paneKeyboardSV,
  paneLiftSV,
  scheduleSheetOpenSV,
  sheetDragSV,
  sheetExpandHeightSV,
} from '../ui/sharedValues';

const springTo = (target: number, done?: (finished?: boolean) => void) => {
  'worklet';
  return withSpring(target, DEFAULT_ANIMATION_CONFIG, done);
};

const isStoredFolded = () => !!getState().settings.calendarCollapsed;

/** Stores the fold that a gesture chose. */
export function persistCollapsed(collapsed: boolean): void {
  if (collapsed !== isStoredFolded()) countGesture(GESTURE.calendarFoldDrag);
  getStore()?.dispatch(setCalendarCollapsed(collapsed));
}

/** A session borrows the open month grid and gives the calendar's fold back at its end. */
function useFoldLoan(foldSV: SharedValue<number>, sessionSV: SharedValue<number>): void {
  const borrowedFromSV = useSharedValue(0);
  /** The fold that the calendar is springing back to, -1 when it rests. */
  const returningSV = useSharedValue(-1);
  useAnimatedReaction(
    () => sessionSV.get(),
    (live, wasLive) => {
      if (wasLive === null || live === wasLive) return;
      if (live) {
        borrowedFromSV.set(returningSV.get() >= 0 ? returningSV.get() : foldSV.get() > 0.5 ? 1 : 0);
        returningSV.set(-1);
        if (foldSV.get() !== 0) foldSV.set(springTo(0));
        return;
      }
      const rest = borrowedFromSV.get();
      borrowedFromSV.set(0);
      returningSV.set(rest);
      foldSV.set(
        springTo(rest, (finished) => {
          if (finished) returningSV.set(-1);
        }),
      );
    },
  );
}

/** The action sheet, dragged up, folds the calendar out of its way. */
function useSheetFold(foldSV: SharedValue<number>, pickModeSV: SharedValue<number>): void {
  const sheetFoldSV = useSharedValue(0);
  const travelSV = useSharedValue(0);
  useAnimatedReaction(
    () => ({
      open: scheduleSheetOpenSV.get() === 1,
      offset: sheetDragSV.get(),
      travel: sheetExpandHeightSV.get() || (paneKeyboardSV.get() === 1 ? paneLiftSV.get() : 0),
    }),
    ({ open, offset, travel }) => {
      if (!open) {
        sheetFoldSV.set(0);
        return;
      }
      if (travel > 0) travelSV.set(travel);
      else if (sheetFoldSV.get() <= 0) return;
      const fold = travelSV.get() ? clamp(-offset / travelSV.get(), 0, 1) : 0;
      if (fold === sheetFoldSV.get()) return;
      sheetFoldSV.set(fold);
      if (menuGridFoldSV.get() !== 1) foldSV.set(fold);
    },
  );
  useAnimatedReaction(
    () => menuGridFoldSV.get(),
    (folds, before) => {
      if (before === null || folds === before || pickModeSV.get() !== 1) return;
      foldSV.set(springTo(folds === 1 ? 1 : sheetFoldSV.get()));
    },
  );
}

/** The calendar's fold, zoom and pulse, turned into layout. */
export function useCalendarMotion(
  topInset: number,
  reduceMotion: boolean,
  sessionSV: SharedValue<number>,
  pickModeSV: SharedValue<number>,
) {
  const [startsFolded] = useState(() => getState().settings.calendarCollapsed ?? true);
  const foldSV = useSharedValue(startsFolded ? 1 : 0);
  const yearSV = useSharedValue(0);
  const layout = { screenWidth: SCREEN_WIDTH, screenHeight: SCREEN_HEIGHT, topInset };
  const tileSV = useSharedValue(yearTileRect(new Date().getMonth(), layout));
  const topSV = useSharedValue(0);
  const stretchSV = useSharedValue(0);
  const pulseSV = useSharedValue(0);
  useFoldLoan(foldSV, sessionSV);
  useSheetFold(foldSV, pickModeSV);

  const clipHeight = () => {
    'worklet';
    const fold = Math.min(1, foldSV.get());
    return CALENDAR_CLIP_HEIGHT + (WEEK_ROW_HEIGHT - CALENDAR_CLIP_HEIGHT) * fold;
  };

  const clip = useAnimatedStyle(() => {
    const fold = foldSV.get();
    const scale =
      fold > 1
        ? interpolate(fold, [1, 1.06], [1, 1.05], Extrapolation.CLAMP)
        : interpolate(fold, [-0.4, 0], [1.03, 1], Extrapolation.CLAMP);
    return { height: clipHeight(), transform: [{ scale }] };
  });
  const monthPager = useAnimatedStyle(() => ({
    opacity: foldSV.get() < 1 ? 1 : 0,
    pointerEvents: foldSV.get() < 1 ? 'auto' : 'none',
  }));
  const weekPager = useAnimatedStyle(() => ({
    opacity: foldSV.get() < 1 ? 0 : 1,
    pointerEvents: foldSV.get() < 1 ? 'none' : 'auto',
  }));
  const zoom = useAnimatedStyle(() => {
    const tile = tileSV.get();
    const geometry = {
      tile,
      calendarTop: topSV.get(),
      calendarHeight: CALENDAR_HEIGHT,
      calendarPadding: CALENDAR_PADDING,
      clipHeight: clipHeight(),
      screenWidth: SCREEN_WIDTH,
      screenHeight: SCREEN_HEIGHT,
      variant: DEFAULT_YEAR_VARIANT,
    };
    const { translateX, translateY, scaleX, scaleY } = calendarZoom(yearSV.get(), geometry, reduceMotion);
    const ratio = tile.width / (SCREEN_WIDTH - 2 * CALENDAR_PADDING);
    const pulse = pulseSV.get();
    return {
      transform: [
        { translateX },
        { translateY },
        { scaleX },
        { scaleY },
        { scale: calendarStretchScale(stretchSV.get(), ratio, reduceMotion) },
        { scale: 1 + 0.04 * pulse },
        { translateY: -4 * pulse },
      ],
    };
  });
  const screen = useAnimatedStyle(() => ({ transform: [{ scale: homePushBackScale(yearSV.get(), reduceMotion) }] }));

  const expandCalendar = useCallback(() => {
    if (foldSV.get() <= 0) return;
    foldSV.set(springTo(0));
    if (isStoredFolded()) countGesture(GESTURE.calendarFoldDrag);
    getStore()?.dispatch(setCalendarCollapsed(false));
  }, [foldSV]);

  return {
    foldSV,
    yearSV,
    tileSV,
    topSV,
    stretchSV,
    pulseSV,
    expandCalendar,
    styles: { clip, monthPager, weekPager, zoom, screen },
  };
}
