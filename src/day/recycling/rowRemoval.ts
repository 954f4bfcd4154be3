import { withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { COLLAPSE_TIMING as REMOVE_CLOSE } from '../../daylist/rowMotion';
import { positionsWithout } from './cellPositions';
import { type DragState, type ListDragInputs, REMOVAL_CLOSING, REMOVAL_COMMITTING, REMOVAL_FADING } from './dragState';
import type { DropLanding } from './dropLanding';
import { REMOVE_FADE_MS, type RowFades } from './rowFades';

/** A deleted row fades, those below it close the gap, then the page is told to delete it. One row at a time. */
export function createRowRemoval(
  state: DragState,
  inputs: () => ListDragInputs,
  fades: RowFades,
  landing: DropLanding,
) {
  /** Whether rows are out of their slots, or about to leave them. */
  const isListMoving = () => {
    'worklet';
    const { sortableList, heldSV } = inputs();
    const isDragged = state.moving.get() || state.live.get() || sortableList.isDragging.get();
    return isDragged || !!state.coverShown.get() || state.awaiting.get() !== null || heldSV.get();
  };

  return {
    beginRemoval(id: string) {
      'worklet';
      if (state.removal.get()) return;
      state.removal.set({ id, phase: REMOVAL_FADING, nonce: 0 });
      fades.fade(id, REMOVE_FADE_MS);
    },

    /**
     * Closes the gap, then deletes the row. If rows are already moving for another reason, the row is deleted at once.
     */
    closeRemoval(id: string) {
      'worklet';
      const { sortableList, onRemoved } = inputs();
      const { positions, isDragging } = sortableList;
      const removal = state.removal.get();
      const isOwn = removal?.id === id && removal.phase === REMOVAL_FADING;
      if (!isOwn || positions.get()[id] === undefined || isListMoving()) {
        if (isOwn) state.removal.set({ id, phase: REMOVAL_COMMITTING, nonce: 0 });
        scheduleOnRN(onRemoved, id);
        return;
      }

      positions.set(positionsWithout(positions.get(), id));
      state.live.set(true);
      isDragging.set(true);
      for (const row of state.rows.get()) {
        const y = landing.offsetOf(row);
        if (y) row.dragY.set(withTiming(y, REMOVE_CLOSE));
      }
      const covered = landing.coverRowsFor(id, null);
      const nonce = covered.length ? landing.requestCover(covered) : 0;
      state.removal.set({ id, phase: REMOVAL_CLOSING, nonce });
      state.removalClock.set(0);
      state.removalClock.set(
        withTiming(1, REMOVE_CLOSE, () => {
          const current = state.removal.get();
          if (current?.id !== id || current.phase !== REMOVAL_CLOSING) return;
          landing.settle({ id, nonce, removal: true });
        }),
      );
    },

    /** Deletes the row at once, without waiting for the end of its removal animation. */
    forceRemoval(id: string) {
      'worklet';
      const removal = state.removal.get();
      if (!removal) {
        scheduleOnRN(inputs().onRemoved, id);
        return;
      }
      if (removal.id !== id || removal.phase === REMOVAL_COMMITTING) return;
      if (removal.phase === REMOVAL_CLOSING) {
        state.awaiting.set(null);
        landing.giveUpCover();
      }
      landing.commitRemoval(id);
    },
  };
}
