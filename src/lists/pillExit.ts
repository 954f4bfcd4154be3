import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type SharedValue, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { List } from '../db/records';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { useReduceMotion } from '../ui/useReduceMotion';
import { closePillGap, type PillLayouts } from './slidingIndicator';

/** The exit of a pill that is animating out of the bar. */
export interface PillExit {
  /** Settles when the pill has gone, or when its exit was cancelled. */
  landed: Promise<void>;
  cancel(): void;
}

/** An exit that has already ended, for a list whose pill is not animated. */
export const FINISHED_EXIT: PillExit = { landed: Promise.resolve(), cancel: () => {} };

/** The list is removed after this time, even if the animation of its pill never reports its end. */
const LANDED_AT_LATEST_MS = 1500;

export interface PillExitBar {
  /** The store's lists, in order. */
  lists: readonly List[];
  /** The measured boxes of the pills, for code on the logic thread. */
  measuredBoxes(): PillLayouts;
  /** Replaces the measured boxes, both on the logic thread and in the animated copy. */
  replaceMeasuredBoxes(boxes: PillLayouts): void;
  dropPillGeom(listId: string): void;
  /** Leaves this list's pill out of the bar's scroll range. Call it with null once the pill has gone or returns. */
  scrollWithout(listId: string | null): void;
}

export interface PillExits {
  /** The lists that have a pill in the bar. A deleted list stays among them while its pill animates out. */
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

/** Animates one pill out at a time. If another list is removed meanwhile, its pill disappears without animation. */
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

  // Closes the gap in the measured boxes once the pill has gone. The other pills do not jump, since the exit animation
  // has already moved them on the screen.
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
        // The list is deleted once this resolves. If that happened within the animation's last frame, the bar would
        // show a gap in the pill's place for one frame.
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
