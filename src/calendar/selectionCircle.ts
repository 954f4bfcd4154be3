import { useEffect, useRef } from 'react';
import {
  Easing,
  interpolateColor,
  makeMutable,
  useAnimatedReaction,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { onColorFor } from '../ui/colorContrast';
import { LIST_FILTER_ALL } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';

// The circle that marks the selected day. All calendars that draw it share its visibility and its colours.

const SELECTION_HIDDEN_SCALE = 0.5;
export const SELECTION_FADE_MS = 150;
export const CALENDAR_CROSSFADE = { duration: 280, easing: Easing.inOut(Easing.cubic) };

const FIRST_FILL = '#F1FD9A';
const FIRST_INK = '#2b1a0d';

export const selectionFill = makeMutable<string>(FIRST_FILL);
/** The colour of the day's number on the circle. */
export const selectionInk = makeMutable<string>(FIRST_INK);

export function selectNotesViewActive({ settings, nonPersistent }: RootState): boolean {
  return settings.separateNotes && nonPersistent.viewMode === 'notes';
}

/** The notes view belongs to no day, so it has no selection circle, except while an item is being written there. */
export function selectionShows(notesView: boolean, sessionUp: boolean): boolean {
  'worklet';
  return !notesView || sessionUp;
}

export function selectionOpacity(shown: number): number {
  'worklet';
  return Math.min(1, Math.max(0, shown));
}

export function selectionScale(shown: number, still: boolean): number {
  'worklet';
  return still ? 1 : SELECTION_HIDDEN_SCALE + (1 - SELECTION_HIDDEN_SCALE) * shown;
}

function useTargetColors(): { fill: string; ink: string } {
  const { accent, onAccent } = useTheme().colors;
  const fill = useSelector(({ nonPersistent, lists }: RootState) => {
    const filter = nonPersistent.activeFilterId ?? LIST_FILTER_ALL.id;
    return lists.lists.find(({ id }) => id === filter)?.color || accent;
  });
  return { fill, ink: fill === accent ? onAccent : onColorFor(fill) };
}

/** Renders nothing. Keeps the circle in the colour of the list that the day is filtered by. */
export function SelectionColorDriver() {
  const { fill, ink } = useTargetColors();
  const from = useSharedValue({ fill, ink });
  const to = useSharedValue({ fill, ink });
  const progress = useSharedValue(1);
  const started = useRef(false);

  useEffect(() => {
    to.set({ fill, ink });
    if (!started.current) {
      started.current = true;
      selectionFill.set(fill);
      selectionInk.set(ink);
      return;
    }
    // Starts from the colours now on screen, which may be half-way between two lists.
    from.set({ fill: selectionFill.get(), ink: selectionInk.get() });
    progress.set(0);
    progress.set(withTiming(1, CALENDAR_CROSSFADE));
  }, [fill, ink, from, to, progress]);

  useAnimatedReaction(
    () => progress.get(),
    (at, previous) => {
      if (previous === null) return;
      const [a, b] = [from.get(), to.get()];
      selectionFill.set(at >= 1 ? b.fill : interpolateColor(at, [0, 1], [a.fill, b.fill]));
      selectionInk.set(at >= 1 ? b.ink : interpolateColor(at, [0, 1], [a.ink, b.ink]));
    },
  );
  return null;
}
