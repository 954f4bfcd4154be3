import { useLayoutEffect } from 'react';
import { ReduceMotion, useAnimatedReaction, withSpring, withTiming } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { SPRING_SNAPPY } from '../ui/motion';
import { sessionMotion, sessionUp } from '../ui/sessionMotion';
import { notesViewSV, selectionShownSV } from '../ui/uiSharedValues';
import { useReduceMotion } from '../ui/useReduceMotion';
import { SELECTION_FADE_MS, selectionShows, selectNotesViewActive } from './selectionCircle';

const FADE = { duration: SELECTION_FADE_MS, reduceMotion: ReduceMotion.Never };

/** Renders nothing. Tells the UI thread whether the notes view is on, which hides the calendar's selection circle. */
export function NotesViewDriver() {
  const notesView = useSelector(selectNotesViewActive);
  const reduceMotion = useReduceMotion();

  useLayoutEffect(() => notesViewSV.set(notesView ? 1 : 0), [notesView]);

  useAnimatedReaction(
    () => selectionShows(notesViewSV.get() === 1, sessionUp(sessionMotion)),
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
