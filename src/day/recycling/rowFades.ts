import { ReduceMotion, withTiming } from 'react-native-reanimated';
import { EDIT_FADE_MS, LEAVE_FADE_MS } from '../../daylist/rowMetrics';
import { EDITING_ROW_OPACITY } from '../../ui/uiConstants';
import { type DragRowEntry, rowWithId } from './cellPositions';
import { type DragState, type ListDragInputs, REMOVAL_COMMITTING } from './dragState';

/** How long rows take to fade out, or to fade back in when a sync has not removed them after all. */
export const REMOVE_FADE_MS = LEAVE_FADE_MS;

/** The opacity of a page's rows: reduced for the row being edited, 0 for rows that are being removed. */
export function createRowFades(state: DragState, inputs: () => Pick<ListDragInputs, 'editingIdSV'>) {
  const isLeaving = (id: string) => {
    'worklet';
    return !!state.leaving.get()?.has(id);
  };

  const shownFor = ({ id, dims }: DragRowEntry) => {
    'worklet';
    if (state.removal.get()?.id === id || isLeaving(id)) return 0;
    return dims && inputs().editingIdSV.get() === id ? EDITING_ROW_OPACITY : 1;
  };

  /** Fades run even with reduced motion: they move nothing, and show what has changed. */
  const fade = (id: string, duration: number) => {
    'worklet';
    const row = rowWithId(state.rows.get(), id);
    row?.shown.set(withTiming(shownFor(row), { duration, reduceMotion: ReduceMotion.Never }));
  };

  const fadeEdited = (id: string | null) => {
    'worklet';
    if (id !== null && state.removal.get()?.id !== id) fade(id, EDIT_FADE_MS);
  };

  return {
    isLeaving,
    shownFor,
    fade,

    onEditing(id: string | null, prev: string | null) {
      'worklet';
      fadeEdited(prev);
      fadeEdited(id);
    },

    fadeOutLeaving(ids: readonly string[]) {
      'worklet';
      state.leaving.set(new Set(ids));
      for (const id of ids) fade(id, REMOVE_FADE_MS);
    },

    /** Fades those rows back in that a sync has not removed after all. */
    settleLeaving(stayed: readonly string[]) {
      'worklet';
      state.leaving.set(null);
      for (const id of stayed) fade(id, REMOVE_FADE_MS);
    },

    /** Call when the page has rendered after a delete. Shows the row again if the store refused the delete. */
    endRemoval() {
      'worklet';
      const removal = state.removal.get();
      if (removal?.phase !== REMOVAL_COMMITTING) return;
      state.removal.set(null);
      const row = rowWithId(state.rows.get(), removal.id);
      row?.shown.set(shownFor(row));
    },
  };
}

export type RowFades = ReturnType<typeof createRowFades>;
