import { useEffect, useState } from 'react';
import { type SharedValue, useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { pageSettled } from './pageMath';
import { STORY_START_MS } from './storyMotion';

interface StoryCue {
  /** How much of the page is on the screen, 0 to 1. */
  shown: SharedValue<number>;
  isWaiting: boolean;
  begin: () => void;
  reset: () => void;
}

/** Starts a story once its page has rested in view for a while, and resets it once the page is out of view. */
export function useStoryCue({ shown, isWaiting, begin, reset }: StoryCue): void {
  const [isSettled, setSettled] = useState(false);
  useAnimatedReaction(
    () => pageSettled(shown.get()),
    (settled, before) => {
      if (settled !== before) scheduleOnRN(setSettled, settled);
    },
  );
  useEffect(() => {
    if (!isSettled || !isWaiting) return;
    const timer = setTimeout(begin, STORY_START_MS);
    return () => clearTimeout(timer);
  }, [isSettled, isWaiting, begin]);
  useAnimatedReaction(
    () => shown.get() === 0,
    (hidden, before) => {
      if (hidden && before === false) scheduleOnRN(reset);
    },
  );
}
