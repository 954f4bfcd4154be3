import { withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import {
  autoScrollIntent,
  autoScrollSetback,
  liftedRowTop,
  SCROLL_NONE,
  slotNear,
} from '../../daylist/rowDragGeometry';
import { DRAG_LIFT_MS } from '../../daylist/rowMetrics';
import { DRAG_SPRING } from '../../daylist/rowMotion';
import { objectMove } from '../../daylist/sortable';
import { hapticImpact, hapticSelection } from '../../ui/haptics';
import { type DragRowEntry, rowAtSlot, rowsWithEntry, rowsWithoutKey, rowWithId, rowWithKey } from './cellPositions';
import { rowSlotAt } from './cellTouches';
import type { DragState, DragTouches, ListDragInputs } from './dragState';
import { createDropLanding } from './dropLanding';
import { createRowFades } from './rowFades';
import { createRowRemoval } from './rowRemoval';

/**
 * Moves the rows of a page during a drag or after a removal. It changes only animated values, and reports to the page
 * through callbacks. `inputs` is called each time, so that no callback is stale.
 */
export function createListDragHandlers(state: DragState, inputs: () => ListDragInputs) {
  const fades = createRowFades(state, inputs);
  const landing = createDropLanding(state, inputs, fades);
  const removal = createRowRemoval(state, inputs, fades, landing);

  /** The visible part of the list, in the form that the functions for auto-scrolling take. */
  const bandNow = () => {
    'worklet';
    const { scrollOffsetY, containerHeight, bottomInsetSV } = inputs();
    return { scrollY: scrollOffsetY.get(), viewport: containerHeight.get(), bottomInset: bottomInsetSV.get() };
  };

  const makeRoom = (draggedId: string, from: number, to: number) => {
    'worklet';
    const { positions, itemHeight } = inputs().sortableList;
    const map = objectMove(positions.get(), from, to);
    positions.set(map);
    for (const row of state.rows.get()) {
      const slot = map[row.id];
      if (slot === undefined || row.id === draggedId) continue;
      if (slot < Math.min(from, to) || slot > Math.max(from, to)) continue;
      row.dragY.set(withSpring((slot - row.home) * itemHeight, DRAG_SPRING));
    }
  };

  /** Moves the lifted row along with the finger, but never over the page's header. The other rows make room for it. */
  const follow = () => {
    'worklet';
    const drag = state.drag.get();
    if (!drag) return;
    const { sortableList, headerOffset } = inputs();
    const { positions, itemHeight } = sortableList;
    const { scrollY, viewport, bottomInset } = bandNow();
    const top = drag.top + state.fingerDeltaY.get();
    const drawn = liftedRowTop({ top, rowHeight: itemHeight, bandTop: headerOffset, viewport, bottomInset });
    const y = drawn + scrollY - headerOffset;
    state.ghostScroll.set(null);
    state.ghostY.set(drawn);

    if (state.ghostShownId.get() !== drag.id) {
      const row = rowWithId(state.rows.get(), drag.id);
      if (state.ghostReadyId.get() === drag.id) {
        state.ghostShownId.set(drag.id);
        state.ghostLift.set(withTiming(1, { duration: DRAG_LIFT_MS }));
        row?.lifted.set(1);
      } else {
        row?.dragY.set(y - row.home * itemHeight);
      }
    }

    const slot = slotNear(y, itemHeight, drag.range);
    const current = positions.get()[drag.id];
    if (current === undefined || current === slot) return;
    makeRoom(drag.id, current, slot);
    scheduleOnRN(hapticSelection);
  };

  const touches: DragTouches = {
    onTouchesDown({ y, touches: fingers }) {
      'worklet';
      if (state.moving.get() || fingers > 1) return true;
      if (state.removal.get()) {
        state.grabbedId.set(null);
        return true;
      }
      landing.endCover();
      const { sortableList, scrollOffsetY, headerOffset, itemCountSV, heldSV, onGrab } = inputs();
      const { positions, itemHeight } = sortableList;
      const slot = rowSlotAt(y + scrollOffsetY.get() - headerOffset, itemHeight, itemCountSV.get());
      const row = slot < 0 || heldSV.get() ? undefined : rowAtSlot(state.rows.get(), positions.get(), slot);
      if (!row?.draggable || fades.isLeaving(row.id)) {
        state.grabbedId.set(null);
        return false;
      }
      state.grabbedId.set(row.id);
      landing.handGhostBack();
      landing.giveUpCover();
      state.ghostReadyId.set(null);
      scheduleOnRN(onGrab, row.id);
      return true;
    },

    onStart({ absoluteY }) {
      'worklet';
      const { sortableList, headerOffset, slotRangeOf, onLift } = inputs();
      const { positions, isDragging, itemHeight } = sortableList;
      const row = rowWithId(state.rows.get(), state.grabbedId.get() ?? '');
      if (!row) {
        state.grabbedId.set(null);
        return;
      }
      const { id, home } = row;
      const band = bandNow();
      // Where the row is on the screen now: it may still be moving into its slot from the last drop.
      const top = headerOffset + home * itemHeight + row.dragY.get() - band.scrollY;
      const anchor = positions.get()[id] ?? home;
      const range = slotRangeOf(row, positions.get());
      state.drag.set({ id, anchor, range, startY: absoluteY, top });
      state.zoneSetback.set(autoScrollSetback(top + band.scrollY, itemHeight, band));
      state.fingerDeltaY.set(0);
      state.generation.set(state.generation.get() + 1);
      state.moving.set(true);
      state.live.set(true);
      isDragging.set(true);
      scheduleOnRN(hapticImpact, 'medium');
      scheduleOnRN(onLift, id);
      follow();
    },

    onUpdate({ absoluteY }) {
      'worklet';
      const drag = state.drag.get();
      if (!drag) return;
      state.fingerDeltaY.set(absoluteY - drag.startY);
      follow();

      const { itemHeight } = inputs().sortableList;
      const band = bandNow();
      const rowTop = drag.top + state.fingerDeltaY.get() + band.scrollY;
      const setback = autoScrollSetback(rowTop, itemHeight, band, state.zoneSetback.get() ?? undefined);
      state.zoneSetback.set(setback);
      const maxScroll = inputs().contentHeight.get() - band.viewport;
      const { dir, depth } = autoScrollIntent(rowTop, itemHeight, band, maxScroll, setback);
      state.autoScrollDepth.set(depth);
      state.autoScrollDirection.set(dir);
    },

    onFinalize(isTakenBack = false) {
      'worklet';
      state.autoScrollDirection.set(SCROLL_NONE);
      const grabbed = state.grabbedId.get();
      const drag = state.drag.get();
      state.grabbedId.set(null);
      if (!drag) {
        if (grabbed !== null) scheduleOnRN(inputs().onRelease, grabbed);
        return;
      }
      state.moving.set(false);
      state.drag.set(null);

      const { id, anchor } = drag;
      const { sortableList, headerOffset, scrollOffsetY, onDrop } = inputs();
      const { positions, itemHeight } = sortableList;
      if (isTakenBack) makeRoom(id, positions.get()[id] ?? anchor, anchor);
      else scheduleOnRN(onDrop, { ...positions.get() });
      const slot = positions.get()[id] ?? anchor;
      const owner = state.generation.get();
      const row = rowWithId(state.rows.get(), id);
      if (state.ghostShownId.get() !== id) {
        if (!row) landing.tryCommit(owner);
        row?.dragY.set(withSpring((slot - row.home) * itemHeight, DRAG_SPRING, () => landing.landed(id, owner, 0)));
        return;
      }

      const covered = landing.coverRowsFor(id, slot);
      const nonce = covered.length > 1 || slot !== row?.home ? landing.requestCover(covered) : 0;
      state.ghostLift.set(withTiming(0, { duration: DRAG_LIFT_MS }));
      state.ghostScroll.set(scrollOffsetY.get());
      const top = headerOffset + slot * itemHeight - scrollOffsetY.get();
      state.ghostY.set(withSpring(top, DRAG_SPRING, () => landing.landed(id, owner, nonce)));
    },
  };

  return {
    ...touches,
    ...removal,
    follow,
    ghostTop: landing.ghostTop,
    uncover: landing.uncover,
    onCoverReady: landing.onCoverReady,
    onEditing: fades.onEditing,
    fadeOutLeaving: fades.fadeOutLeaving,
    settleLeaving: fades.settleLeaving,

    addRow(entry: DragRowEntry) {
      'worklet';
      const before = rowWithKey(state.rows.get(), entry.key);
      state.rows.set(rowsWithEntry(state.rows.get(), entry));
      const isSameRow = before?.id === entry.id;
      if (!isSameRow) entry.shown.set(fades.shownFor(entry));
      // Neither the row nor its slot has changed, so its animation goes on.
      if (isSameRow && before.home === entry.home) return;
      landing.place(entry);
      if (state.drag.get()?.id === entry.id && !entry.lifted.get()) follow();
    },

    /**
     * Call when rows come or go while a dropped row still moves into its slot. Puts all rows in their slots at once.
     */
    endLanding() {
      'worklet';
      if (state.moving.get() || state.removal.get()) return;
      landing.endCover();
      landing.giveUpCover();
      inputs().sortableList.isDragging.set(false);
    },

    /**
     * Commits a pending drop or removal at once, without waiting for its animation: the system may end an app in the
     * background before that.
     */
    commitNow() {
      'worklet';
      const removed = state.removal.get();
      if (removed) removal.forceRemoval(removed.id);
      if (!state.moving.get()) landing.tryCommit(state.generation.get());
    },

    /**
     * Call when a view unmounts or its page's `Activity` is hidden. Resets the view's animated values for its next use.
     */
    removeRow(key: number) {
      'worklet';
      const row = rowWithKey(state.rows.get(), key);
      state.rows.set(rowsWithoutKey(state.rows.get(), key));
      row?.dragY.set(0);
      row?.lifted.set(0);
      row?.shown.set(1);
    },

    /** Call when the list has rendered the order that a drag or removal has left. Rows then need no offset any more. */
    onSynced() {
      'worklet';
      if (inputs().sortableList.isDragging.get()) return;
      state.live.set(false);
      if (state.coverShown.get()) return;
      const ghostId = state.ghostShownId.get();
      if (ghostId !== null) landing.takeGhostDown(ghostId);
      for (const row of state.rows.get()) landing.place(row);
      fades.endRemoval();
    },
  };
}

export type ListDragHandlers = ReturnType<typeof createListDragHandlers>;
