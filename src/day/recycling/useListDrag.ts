import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import {
  Easing,
  ReduceMotion,
  type SharedValue,
  useAnimatedReaction,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import type { LiveStyle } from '../../daylist/LiveView';
import { autoScrollDuration, SCROLL_NONE, SCROLL_UP } from '../../daylist/rowDragGeometry';
import { DRAG_LIFT_FADE, DRAG_LIFT_SCALE } from '../../daylist/rowMetrics';
import { device } from '../../platform/device';
import { createDragState, type DragState, type DragTouches, type ListDragInputs, type RowRegistry } from './dragState';
import { createListDragHandlers, type ListDragHandlers } from './listDragHandlers';
import { REMOVE_FADE_MS } from './rowFades';

export interface ListDrag
  extends Pick<
    ListDragHandlers,
    'uncover' | 'endLanding' | 'onSynced' | 'beginRemoval' | 'closeRemoval' | 'forceRemoval' | 'settleLeaving'
  > {
  dragTouches: DragTouches;
  rowRegistry: RowRegistry;
  /** True while a drag or removal has moved rows away from where the list has rendered them. */
  live: SharedValue<boolean>;
  /** True while a finger drags a row. */
  moving: SharedValue<boolean>;
  ghostStyle: LiveStyle;
  ghostShadowStyle: LiveStyle;
  ghostReadyId: SharedValue<string | null>;
  coverStyle: LiveStyle;
  coverReady: SharedValue<number>;
  /** Fades out rows that a sync is about to remove. Returns how long this takes, in milliseconds. */
  fadeOutLeaving(ids: readonly string[]): number;
}

function ghostStyleFor(
  { ghostShownId, ghostLift, ghostY }: DragState,
  { ghostTop }: ListDragHandlers,
  scrollOffsetY: SharedValue<number>,
): LiveStyle {
  return {
    follows: [ghostShownId, ghostLift, ghostY, scrollOffsetY],
    now() {
      'worklet';
      const lift = ghostLift.get();
      return {
        opacity: ghostShownId.get() === null ? 0 : 1 - DRAG_LIFT_FADE * lift,
        transform: [{ translateY: ghostTop() }, { scale: 1 + DRAG_LIFT_SCALE * lift }],
      };
    },
  };
}

/** The cover shows copies of moved rows at their new slots, so it scrolls with the list. */
function coverStyleFor({ coverShown }: DragState, scrollOffsetY: SharedValue<number>): LiveStyle {
  return {
    follows: [coverShown, scrollOffsetY],
    now() {
      'worklet';
      return { opacity: coverShown.get(), transform: [{ translateY: -scrollOffsetY.get() }] };
    },
  };
}

function createListDrag(inputs: () => ListDragInputs) {
  const state = createDragState();
  const handlers = createListDragHandlers(state, inputs);
  const { ghostLift, live, moving, ghostReadyId, coverReady } = state;
  const { scrollOffsetY } = inputs();
  const drag: ListDrag = {
    ...handlers,
    dragTouches: handlers,
    // Rows register synchronously, so that a row mounted during an animation is in place in its first frame.
    rowRegistry: { add: handlers.addRow, remove: handlers.removeRow },
    live,
    moving,
    ghostStyle: ghostStyleFor(state, handlers, scrollOffsetY),
    ghostShadowStyle: { follows: [ghostLift], now: () => ({ opacity: ghostLift.get() }) },
    ghostReadyId,
    coverStyle: coverStyleFor(state, scrollOffsetY),
    coverReady,
    fadeOutLeaving(ids) {
      handlers.fadeOutLeaving(ids);
      return REMOVE_FADE_MS;
    },
  };
  return { state, handlers, drag };
}

/** Calls `onChange` on each change, and once at the start unless the value is null. */
function useChange<Value>(value: SharedValue<Value>, onChange: (value: Value, previous: Value | null) => void): void {
  useAnimatedReaction(
    () => value.get(),
    (now, previous) => {
      if (now !== previous) onChange(now, previous);
    },
  );
}

/** Auto-scrolls the list while a dragged row is near the top or bottom of the visible part. The nearer, the faster. */
function useAutoScroll(
  { autoScrollDirection, autoScrollDepth, moving }: DragState,
  inputs: () => ListDragInputs,
): void {
  const targetScrollY = useSharedValue(0);
  useAnimatedReaction(
    () => ({ dir: autoScrollDirection.get(), depth: autoScrollDepth.get() }),
    ({ dir, depth }, previous) => {
      if (previous?.dir === dir && previous.depth === depth) return;
      const { contentHeight, containerHeight, scrollOffsetY } = inputs();
      const maxScroll = contentHeight.get() - containerHeight.get();
      if (maxScroll <= 0) return;
      // During auto-scrolling `scrollOffsetY` is a frame old, so the target of the last frame is used.
      const offset = previous?.dir ? targetScrollY.get() : scrollOffsetY.get();
      targetScrollY.set(offset);
      if (dir === SCROLL_NONE) return;
      // The animation restarts whenever the scroll speed changes. It is linear, as another easing would begin slowly
      // each time. Runs even with reduced motion.
      const timing = { easing: Easing.linear, reduceMotion: ReduceMotion.Never };
      const duration = autoScrollDuration(dir, depth, offset, maxScroll);
      targetScrollY.set(withTiming(dir === SCROLL_UP ? 0 : maxScroll, { ...timing, duration }));
    },
  );
  useAnimatedReaction(
    () => targetScrollY.get(),
    (target, previous) => {
      if (moving.get() && target !== previous) inputs().listRef.current?.scrollTo(target);
    },
  );
}

/** The drag and the removal of rows on one page. The returned object stays the same for as long as the page lives. */
export function useListDrag(given: ListDragInputs): ListDrag {
  const latest = useRef(given);
  useLayoutEffect(() => {
    latest.current = given;
  });
  const [inputs] = useState(() => () => latest.current);
  const [{ state, handlers, drag }] = useState(() => createListDrag(inputs));

  useAutoScroll(state, inputs);
  useChange(given.scrollOffsetY, handlers.follow);
  useChange(state.ghostReadyId, handlers.follow);
  useChange(state.coverReady, handlers.onCoverReady);
  useChange(given.sortableList.syncGeneration, handlers.onSynced);
  useChange(given.editingIdSV, handlers.onEditing);

  useEffect(() => {
    const leaving = device().lifecycle.onChange((now) => {
      if (now !== 'active') handlers.commitNow();
    });
    return () => leaving.remove();
  }, [handlers]);
  return drag;
}
