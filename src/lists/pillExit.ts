import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type SharedValue, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { List } from '../db/records';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';
import { closePillGap, type PillLayouts } from './slidingIndicator';

/** A pill on its way out of the bar. */
export interface PillExit {
  /** Settles when the pill has gone, or has been called back. */
  landed: Promise<void>;
  cancel(): void;
}

/** For a list without a pill on the screen. */
export const FINISHED_EXIT: PillExit = { landed: Promise.resolve(), cancel: () => {} };

/** The list leaves after this time even when the animation never reports its end. */
const LANDED_AT_LATEST_MS = 1500;

export interface PillExitBar {
  /** The store's lists, in order. */
  lists: readonly List[];
  /** The measured boxes, as the logic thread has them. */
  measuredBoxes(): PillLayouts;
  /** Replaces the measured boxes, both on the logic thread and in the animated copy. */
  replaceMeasuredBoxes(boxes: PillLayouts): void;
  dropPillGeom(listId: string): void;
  /** Scrolls the row as if this pill had already gone. Null ends that, once the pill has gone or is coming back. */
  scrollWithout(listId: string | null): void;
}

export interface PillExits {
  /** The lists with a pill: also one that has left the store while its pill is still leaving. */
  shownLists: readonly List[];
  pillExitIdSV: SharedValue<string | null>;
  pillExitSV: SharedValue<number>;
  isExiting(listId: string): boolean;
  exitPill(listId: string): PillExit;
}

interface ExitRecord {
  id: string;
  nonce: number;
  resolve(): void;
  landed: boolean;
  cancelled: boolean;
}

function withLeavingList(lists: readonly List[], leaving: { list: List; index: number } | null): readonly List[] {
  if (!leaving || lists.some(({ id }) => id === leaving.list.id)) return lists;
  return lists.toSpliced(leaving.index, 0, leaving.list);
}

/** One pill leaves at a time; a second list that goes meanwhile simply disappears. */
export function usePillExit(bar: PillExitBar): PillExits {
  const { lists } = bar;
  const reduceMotion = useReduceMotion();
  const pillExitIdSV = useSharedValue<string | null>(null);
  const pillExitSV = useSharedValue(0);
  const [leaving, setLeaving] = useState<{ list: List; index: number } | null>(null);
  const record = useRef<ExitRecord | null>(null);
  const lastNonce = useRef(0);
  const latest = useRef({ bar, reduceMotion });
  useLayoutEffect(() => {
    latest.current = { bar, reduceMotion };
  });

  const shownLists = useMemo(() => withLeavingList(lists, leaving), [lists, leaving]);

  // The neighbours are already drawn in their new places, so that nothing jumps when the boxes follow.
  useLayoutEffect(() => {
    const exit = record.current;
    if (!exit || exit.cancelled || shownLists.some(({ id }) => id === exit.id)) return;
    record.current = null;
    exit.resolve();
    const { measuredBoxes, replaceMeasuredBoxes, dropPillGeom, scrollWithout } = latest.current.bar;
    scrollWithout(null);
    replaceMeasuredBoxes(closePillGap(measuredBoxes(), exit.id));
    dropPillGeom(exit.id);
    pillExitIdSV.set(null);
    pillExitSV.set(0);
  }, [shownLists, pillExitIdSV, pillExitSV]);

  const runExit = useCallback(
    (progress: number, onEnd: (nonce: number) => void, nonce: number) => {
      const report = (finished?: boolean) => {
        'worklet';
        if (finished) scheduleOnRN(onEnd, nonce);
      };
      pillExitSV.set(
        latest.current.reduceMotion
          ? withTiming(progress, SHORT_FADE, report)
          : withSpring(progress, SPRING_SETTLE, report),
      );
    },
    [pillExitSV],
  );

  const exitPill = useCallback(
    (id: string): PillExit => {
      const { bar } = latest.current;
      const index = bar.lists.findIndex((list) => list.id === id);
      const box = bar.measuredBoxes()[id];
      if (index < 0 || !box || (record.current && !record.current.cancelled)) return FINISHED_EXIT;

      const nonce = ++lastNonce.current;
      const current = (isCancelled: boolean) => {
        const exit = record.current;
        return exit?.nonce === nonce && exit.cancelled === isCancelled ? exit : null;
      };
      const onPillExitLanded = () => {
        const exit = current(false);
        if (!exit || exit.landed) return;
        exit.landed = true;
        setLeaving(null);
        // Not within the frame that ends the motion: the row would be drawn once with the pill gone and the gap still open.
        setTimeout(exit.resolve, 0);
      };
      const onPillExitReturned = () => {
        if (!current(true)) return;
        record.current = null;
        pillExitIdSV.set(null);
        setLeaving(null);
      };

      let resolve = () => {};
      const landed = new Promise<void>((settle) => {
        resolve = settle;
      });
      record.current = { id, nonce, resolve, landed: false, cancelled: false };
      setLeaving({ list: bar.lists[index], index });
      bar.scrollWithout(id);
      pillExitIdSV.set(id);
      runExit(1, onPillExitLanded, nonce);
      setTimeout(onPillExitLanded, LANDED_AT_LATEST_MS);

      const cancelPillExit = () => {
        const exit = current(false);
        if (!exit) return;
        exit.cancelled = true;
        exit.resolve();
        latest.current.bar.scrollWithout(null);
        runExit(0, onPillExitReturned, nonce);
      };
      return { landed, cancel: cancelPillExit };
    },
    [pillExitIdSV, runExit],
  );

  // If the bar unmounts, a deletion that waits for the pill must still go on.
  useEffect(() => () => record.current?.resolve(), []);

  const isExiting = useCallback((id: string) => record.current?.id === id && !record.current.cancelled, []);
  return { shownLists, pillExitIdSV, pillExitSV, isExiting, exitPill };
}
