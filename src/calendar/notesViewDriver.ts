import { useLayoutEffect } from 'react';
import { ReduceMotion, useAnimatedReaction, withSpring, withTiming } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { SPRING_SNAPPY } from '../ui/motion';
import {
  composerFocusedSV,
  composerMenuVisibleSV,
  currentlyEditingTaskIdSV,
  notesViewSV,
  scheduleSheetOpenSV,
  selectionShownSV,
} from '../ui/sharedValues';
import { useReduceMotion } from '../ui/useReduceMotion';
import { SELECTION_FADE_MS, selectionShows, selectNotesViewActive } from './selectionCircle';

const FADE = { duration: SELECTION_FADE_MS, reduceMotion: ReduceMotion.Never };

/** A reaction wakes only for values that it names itself, so it names this record and hands it to `sessionUpNow`. */
export const sessionValues = {
  focused: composerFocusedSV,
  menuVisible: composerMenuVisibleSV,
  editing: currentlyEditingTaskIdSV,
  sheetOpen: scheduleSheetOpenSV,
};

/** Whether something is being written or edited, as the UI thread knows it. */
export function sessionUpNow({ focused, menuVisible, editing, sheetOpen }: typeof sessionValues): boolean {
  'worklet';
  return focused.get() === 1 || menuVisible.get() === 1 || editing.get() !== null || sheetOpen.get() === 1;
}

/** Draws nothing: it tells the UI thread of the notes view, where the calendar's selection circle hides. */
export function NotesViewDriver() {
  const notesView = useSelector(selectNotesViewActive);
  const reduceMotion = useReduceMotion();

  useLayoutEffect(() => notesViewSV.set(notesView ? 1 : 0), [notesView]);

  useAnimatedReaction(
    () => selectionShows(notesViewSV.get() === 1, sessionUpNow(sessionValues)),
    (shows, previous) => {
      if (shows === previous) return;
      const target = shows ? 1 : 0;
      if (previous === null) selectionShownSV.set(target);
      else selectionShownSV.set(reduceMotion ? withTiming(target, FADE) : withSpring(target, SPRING_SNAPPY));
    },
    [reduceMotion],
  );
  return null;
}
