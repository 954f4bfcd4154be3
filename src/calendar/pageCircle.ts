import { useState } from 'react';
import {
  type SharedValue,
  useAnimatedReaction,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { SPRING_SNAPPY } from '../ui/motion';
import { DAY_SIZE, WINDOW_WIDTH } from '../ui/uiConstants';

// What the month page and the week strip share to draw their selection circles.

const POP_SCALE = 0.5;

export const CIRCLE = {
  position: 'absolute',
  left: 0,
  width: DAY_SIZE,
  height: DAY_SIZE,
  borderRadius: DAY_SIZE / 2,
} as const;

/** Makes a page's selection circle spring from half to full size when one of the page's days is chosen. */
export function useCirclePop() {
  const selectionEpoch = useSharedValue(0);
  const dotScale = useSharedValue(1);
  useAnimatedReaction(
    () => selectionEpoch.get(),
    (epoch, previous) => {
      if (previous === null || epoch === previous) return;
      dotScale.set(withSequence(withTiming(POP_SCALE, { duration: 0 }), withSpring(1, SPRING_SNAPPY)));
    },
  );
  return { selectionEpoch, dotScale };
}

/** The day, counted from today, that the pager stands on or has just passed; null when the circle is not on the page. */
function dayUnder(translate: number, first: number, last: number): number | null {
  'worklet';
  const day = Math.floor(-translate / WINDOW_WIDTH);
  return day < first - 1 || day > last ? null : day;
}

/**
 * Returns a function that tells whether the selection circle is on a day or next to it. The page re-renders only when
 * the answer changes for one of its days. All days are counted from today.
 */
export function useDaysNearCircle(syncNode: SharedValue<number> | undefined, first: number, last: number) {
  const [under, setUnder] = useState(() => (syncNode ? dayUnder(syncNode.get(), first, last) : null));
  useAnimatedReaction(
    () => (syncNode ? dayUnder(syncNode.get(), first, last) : null),
    (day, previous) => {
      if (day !== previous) scheduleOnRN(setUnder, day);
    },
    [syncNode, first, last],
  );
  return (day: number) => under !== null && (day === under || day === under + 1);
}
