import { useMemo, useRef } from 'react';
import { usePinchGesture } from 'react-native-gesture-handler';
import {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { monotonicNow } from '../lib/clock';
import { addMonths, fromMarkingFormat, toMarkingFormat } from '../lib/dates';
import { dispatch, getState } from '../store/access';
import { setSelectedDate } from '../store/appDaySlice';
import { setYearlyCalendarVisible } from '../store/sessionSlice';
import type { AnyGesture } from '../ui/gestureTypes';
import { hapticSelection } from '../ui/haptics';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { CALENDAR_PADDING, SCREEN_HEIGHT, SCREEN_WIDTH } from '../ui/uiConstants';
import { yearViewAvailable } from './YearViewHost';
import { monthPick, type Rect, YEAR_CLOSE_SPRING, YEAR_OPEN_SPRING, yearTileAt } from './yearGeometry';
import {
  followScale,
  PINCH_RETARGET_FROM,
  pinchProgress,
  pinchReleaseVelocity,
  pinchScrub,
  pinchTarget,
  pinchVelocity,
  type ScaleTrail,
  scaleVelocity,
  thresholdCrossing,
} from './yearPinch';

const CALENDAR_WIDTH = SCREEN_WIDTH - 2 * CALENDAR_PADDING;

export interface YearPinchOptions {
  /** 0 shows the month calendar, 1 the year view. */
  progress: SharedValue<number>;
  /** The screen area of the month, in the year view, that the pinch opens or closes. */
  tileSV: SharedValue<Rect>;
  /** How far the fingers stretch the month calendar beyond its normal size. */
  stretchSV: SharedValue<number>;
  /** 1 while two fingers are down. Other drags on the same views must then do nothing. */
  holdSV: SharedValue<number>;
  /** Above 0 while the user writes or edits something. Pinches are then ignored. */
  blockedSV: SharedValue<number>;
  collapsePanGesture: AnyGesture;
  reduceMotion: boolean;
  topInset: number;
  /** Turns the month calendar to another page without animation. */
  setCurrentPageMonthAndIndex(index: number, month: Date): void;
  expandCalendar(): void;
}

const pickOf = (month: number, year: number) => monthPick(month, year, fromMarkingFormat(getState().app.todayDate));

/** The effects of a pinch other than its animation. They run on the JavaScript thread, not the UI thread. */
function usePinchOutcome({
  setCurrentPageMonthAndIndex: turnTo,
  expandCalendar,
}: Pick<YearPinchOptions, 'setCurrentPageMonthAndIndex' | 'expandCalendar'>) {
  /** The page that the month calendar showed before a pinch on the year view. Restored if the year view stays open. */
  const savedPage = useRef<{ index: number; month: Date } | null>(null);

  /** Turns the month calendar behind the year view to the month that the fingers are about to open. */
  const startTile = (month: number, year: number) => {
    const { app, nonPersistent } = getState();
    const index = nonPersistent.currentPageIndex;
    savedPage.current ??= { index, month: addMonths(fromMarkingFormat(app.todayDate), index) };
    const pick = pickOf(month, year);
    turnTo(pick.index, pick.date);
  };
  const commit = (isOpen: boolean, month: number, year: number) => {
    if (year >= 0) {
      const saved = savedPage.current;
      savedPage.current = null;
      if (!isOpen) {
        dispatch(setSelectedDate(toMarkingFormat(pickOf(month, year).selected)));
        expandCalendar();
      } else if (saved) turnTo(saved.index, saved.month);
    }
    if (getState().nonPersistent.yearlyCalendarVisible !== isOpen) dispatch(setYearlyCalendarVisible(isOpen));
  };
  return { startTile, commit };
}

interface TwoFingers {
  hold(touches: Array<{ absoluteX: number; absoluteY: number }>): void;
  begin(isOnYear: boolean): void;
  scrub(scale: number): void;
  release(hasSucceeded: boolean): void;
  letGo(): void;
  collapsePanGesture: AnyGesture;
}

const useTwoFingers = ({ hold, begin, scrub, release, letGo, collapsePanGesture }: TwoFingers, isOnYear: boolean) =>
  usePinchGesture({
    enabled: yearViewAvailable(),
    simultaneousWith: collapsePanGesture,
    onTouchesDown: (event) => hold(event.allTouches),
    onActivate: () => begin(isOnYear),
    onUpdate: (event) => scrub(event.scale),
    onDeactivate: (event) => release(!event.canceled),
    onFinalize: letGo,
  });

/** A pinch leads from the month calendar to the year view and back, and can be reversed at any moment. */
export function useYearPinch(options: YearPinchOptions) {
  const { progress, tileSV, stretchSV, holdSV, blockedSV, collapsePanGesture, reduceMotion, topInset } = options;
  const layout = { screenWidth: SCREEN_WIDTH, screenHeight: SCREEN_HEIGHT, topInset };
  const scrollSV = useSharedValue(0);
  const listMinYearSV = useSharedValue(0);
  const liveSV = useSharedValue(0);
  const startSV = useSharedValue(0);
  const rawSV = useSharedValue(0);
  const startSideSV = useSharedValue(0);
  const crossedSV = useSharedValue(0);
  const pickMonthSV = useSharedValue(-1);
  const pickYearSV = useSharedValue(-1);
  /** The midpoint between the two fingers, in window coordinates. */
  const focusSV = useSharedValue({ x: 0, y: 0 });
  const trailSV = useSharedValue<ScaleTrail>([]);
  /** 1 while `follow` is already scheduled for the next frame. */
  const isFollowingSV = useSharedValue(0);
  /** 1 while two fingers have stopped a running animation but have not pinched yet. */
  const caughtSV = useSharedValue(0);
  const { startTile, commit } = usePinchOutcome(options);

  const ratio = () => {
    'worklet';
    return tileSV.get().width / CALENDAR_WIDTH;
  };

  const settle = (target: number, velocity: number) => {
    'worklet';
    if (reduceMotion) {
      progress.set(withTiming(target, SHORT_FADE));
      stretchSV.set(0);
      return;
    }
    const spring = target === 1 ? YEAR_OPEN_SPRING : YEAR_CLOSE_SPRING;
    progress.set(withSpring(target, { ...spring, velocity }));
    if (stretchSV.get() > 0)
      stretchSV.set(withSpring(0, { ...SPRING_SETTLE, overshootClamping: true, velocity: -velocity }));
  };

  /** Stops running animations: writing a plain value cancels them. */
  const stop = () => {
    'worklet';
    progress.set(progress.get());
    stretchSV.set(stretchSV.get());
  };

  const resume = () => settle(getState().nonPersistent.yearlyCalendarVisible ? 1 : 0, 0);

  const begin = (isOnYear: boolean) => {
    'worklet';
    caughtSV.set(0);
    if (blockedSV.get() > 0) {
      liveSV.set(0);
      return;
    }
    const from = progress.get();
    let month = -1;
    let year = -1;
    if (isOnYear && from >= PINCH_RETARGET_FROM) {
      const tile = yearTileAt(focusSV.get(), scrollSV.get(), layout);
      tileSV.set(tile.rect);
      month = tile.month;
      year = listMinYearSV.get() + tile.yearIndex;
    } else if (isOnYear && pickYearSV.get() >= 0) {
      month = pickMonthSV.get();
      year = pickYearSV.get();
    }
    pickMonthSV.set(month);
    pickYearSV.set(year);
    stop();
    startSV.set(from - stretchSV.get());
    rawSV.set(from - stretchSV.get());
    startSideSV.set(from >= 0.5 ? 1 : 0);
    crossedSV.set(0);
    trailSV.set([]);
    liveSV.set(1);
    if (month >= 0) scheduleOnRN(startTile, month, year);
  };

  const follow = () => {
    'worklet';
    isFollowingSV.set(0);
    if (!liveSV.get()) return;
    const trail = trailSV.get();
    const raw = pinchProgress(startSV.get(), trail[trail.length - 1][1], ratio());
    const shown = pinchScrub(raw);
    rawSV.set(raw);
    progress.set(shown.progress);
    stretchSV.set(shown.stretch);
    const { crossed, fire } = thresholdCrossing(!!crossedSV.get(), startSideSV.get(), shown.progress);
    crossedSV.set(crossed ? 1 : 0);
    if (fire) scheduleOnRN(hapticSelection);
  };

  /** Each finger sends events of its own, so the drawing is throttled to once a frame. */
  const scrub = (scale: number) => {
    'worklet';
    if (!liveSV.get()) return;
    trailSV.set(followScale(trailSV.get(), monotonicNow(), scale));
    if (isFollowingSV.get()) return;
    isFollowingSV.set(1);
    requestAnimationFrame(follow);
  };

  const release = (hasSucceeded: boolean) => {
    'worklet';
    if (!liveSV.get()) return;
    if (isFollowingSV.get()) follow();
    liveSV.set(0);
    const speed = pinchVelocity(startSV.get(), scaleVelocity(trailSV.get(), monotonicNow()), ratio());
    const velocity = hasSucceeded ? pinchReleaseVelocity(rawSV.get(), speed) : 0;
    const target = pinchTarget(progress.get(), velocity, CALENDAR_WIDTH - tileSV.get().width);
    if (!crossedSV.get() && target !== startSideSV.get()) scheduleOnRN(hapticSelection);
    settle(target, velocity);
    scheduleOnRN(commit, target === 1, pickMonthSV.get(), pickYearSV.get());
  };

  const hold: TwoFingers['hold'] = (touches) => {
    'worklet';
    if (touches.length < 2) return;
    const sum = (of: 'absoluteX' | 'absoluteY') => touches.reduce((total, touch) => total + touch[of], 0);
    focusSV.set({ x: sum('absoluteX') / touches.length, y: sum('absoluteY') / touches.length });
    holdSV.set(1);
    const at = progress.get();
    if (liveSV.get() || blockedSV.get() > 0 || at <= 0 || at === 1) return;
    caughtSV.set(1);
    stop();
  };

  const letGo = () => {
    'worklet';
    holdSV.set(0);
    if (!caughtSV.get()) return;
    // The fingers have stopped an animation without pinching, so it goes on.
    caughtSV.set(0);
    scheduleOnRN(resume);
  };

  const fingers = { hold, begin, scrub, release, letGo, collapsePanGesture };
  const calendarGesture = useTwoFingers(fingers, false);
  const overlayGesture = useTwoFingers(fingers, true);

  // Forgets the chosen month once the year view has closed, so that a later pinch does not open it again.
  useAnimatedReaction(
    () => progress.get() === 0 && holdSV.get() === 0,
    (isClosed) => {
      if (isClosed) pickYearSV.set(-1);
    },
  );

  const noteScroll = (event: { contentOffset: { y: number } }) => {
    'worklet';
    scrollSV.set(event.contentOffset.y);
  };
  const scrollHandler = useAnimatedScrollHandler({
    onScroll: noteScroll,
    onEndDrag: noteScroll,
    onMomentumEnd: noteScroll,
  });
  return useMemo(
    () => ({ calendarGesture, overlayGesture, scrollHandler, scrollSV, listMinYearSV, holdSV }),
    [calendarGesture, overlayGesture, scrollHandler, scrollSV, listMinYearSV, holdSV],
  );
}

export type YearPinch = ReturnType<typeof useYearPinch>;
