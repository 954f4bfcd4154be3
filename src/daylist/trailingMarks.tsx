import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from 'react';
import type { ViewStyle } from 'react-native';
import {
  type AnimatedStyle,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import { clamp01 } from '../lib/rubberBand';
import type { RootState } from '../store/state';
import { SHORT_FADE, SPRING_SNAPPY } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';
import {
  initialTrailingMarks,
  nextTrailingMarks,
  showsTrailingBadge,
  showsTrailingFill,
  trailingMarkLeft,
} from './carriedOver';
import { BADGE_SLIDE, badgeRoomShare, TRAILING_GAP } from './rowMetrics';

type Mark = 'badge' | 'fill';

export interface TrailingMarksValue {
  /** Whether rows draw the badge for days carried over. Still true while the badge animates out. */
  showBadge: boolean;
  showFill: boolean;
  badgeStyle: AnimatedStyle<ViewStyle> | null;
  fillStyle: AnimatedStyle<ViewStyle> | null;
  fillProgress: SharedValue<number> | null;
}

const NO_MARKS: TrailingMarksValue = {
  showBadge: false,
  showFill: false,
  badgeStyle: null,
  fillStyle: null,
  fillProgress: null,
};

const TrailingMarksContext = createContext(NO_MARKS);

/**
 * The marks for days carried over: a badge and the fill of the checkbox. They appear and disappear in all rows at once.
 */
export const useTrailingMarks = (): TrailingMarksValue => useContext(TrailingMarksContext);

interface MarkDrive {
  value: SharedValue<number>;
  isOn: boolean;
  reduceMotion: boolean;
  mark: Mark;
  onLeft: (mark: Mark) => void;
}

function drive({ value, isOn, reduceMotion, mark, onLeft }: MarkDrive): void {
  const target = isOn ? 1 : 0;
  const ended = (finished?: boolean) => {
    'worklet';
    if (finished && !isOn) scheduleOnRN(onLeft, mark);
  };
  value.set(
    reduceMotion
      ? withTiming(target, SHORT_FADE, ended)
      : withSpring(target, { ...SPRING_SNAPPY, overshootClamping: !isOn }, ended),
  );
}

// At rest the marks have no transform: it would give each of them a compositor layer.

/** Wider than any badge, so that no badge is ever cut off. */
const BADGE_MAX_WIDTH = 48;

/** While the badge animates in, its margin and width grow, so that the marks before it make room gradually. */
function badgeMarkStyle(value: number, reduceMotion: boolean) {
  'worklet';
  const slide = reduceMotion ? 0 : (1 - value) * BADGE_SLIDE;
  const room = badgeRoomShare(value, reduceMotion);
  return {
    opacity: clamp01(value),
    transform: slide ? [{ translateX: slide }] : [],
    marginLeft: room * TRAILING_GAP,
    maxWidth: room * BADGE_MAX_WIDTH,
  };
}

function fillMarkStyle(value: number, reduceMotion: boolean) {
  'worklet';
  return reduceMotion
    ? { opacity: clamp01(value), transform: [] }
    : { opacity: 1, transform: value === 1 ? [] : [{ scale: Math.max(0.001, value) }] };
}

/** Mounted once, around the whole app. */
export function TrailingMarksProvider({ children }: { children: ReactNode }) {
  const badgeOn = useSelector((state: RootState) => showsTrailingBadge(state.settings));
  const fillOn = useSelector((state: RootState) => showsTrailingFill(state.settings));
  const reduceMotion = useReduceMotion();

  const [marks, setMarks] = useState(() => initialTrailingMarks(badgeOn, fillOn));
  const next = nextTrailingMarks(marks, badgeOn, fillOn);
  if (next !== marks) setMarks(next);

  const badge = useSharedValue(badgeOn ? 1 : 0);
  const fill = useSharedValue(fillOn ? 1 : 0);
  const onLeft = useCallback((mark: Mark) => setMarks((current) => trailingMarkLeft(current, mark)), []);
  useEffect(
    () => drive({ value: badge, isOn: badgeOn, reduceMotion, mark: 'badge', onLeft }),
    [badge, badgeOn, reduceMotion, onLeft],
  );
  useEffect(
    () => drive({ value: fill, isOn: fillOn, reduceMotion, mark: 'fill', onLeft }),
    [fill, fillOn, reduceMotion, onLeft],
  );

  const badgeStyle = useAnimatedStyle(() => badgeMarkStyle(badge.get(), reduceMotion));
  const fillStyle = useAnimatedStyle(() => fillMarkStyle(fill.get(), reduceMotion));
  const showBadge = next.badgeOn || next.badgeLeaving;
  const showFill = next.fillOn || next.fillLeaving;
  const value = useMemo(
    () => ({ showBadge, showFill, badgeStyle, fillStyle, fillProgress: fill }),
    [showBadge, showFill, badgeStyle, fillStyle, fill],
  );
  return <TrailingMarksContext value={value}>{children}</TrailingMarksContext>;
}
