import { useEffect } from 'react';
import { Easing, useAnimatedReaction, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { composerSessionOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { pillsSessionLive, sessionMotion } from '../ui/sessionMotion';
import { barPickOf, barPickSV } from '../ui/sessionSurfaces';
import type { BarValues } from './barValues';
import { barPickFollows } from './pillsSeat';

const SELECTOR_FADE_MS = 300;
const SELECTOR_FADE_EASING = Easing.inOut(Easing.cubic);
const EDGE_FADE = { duration: 200 };

/** Makes the bar a picker for an item's list while that item is being written or edited. Returns true meanwhile. */
export function useBarSession({ selectorMode, selectorActiveIdSV }: BarValues): boolean {
  const sessionLive = useSelector((state: RootState) => composerSessionOf(state.nonPersistent));
  const pickedId = useSelector((state: RootState) => state.nonPersistent.tempTask?.listId);
  useEffect(() => {
    if (sessionLive) barPickSV.set(barPickOf(pickedId));
  }, [sessionLive, pickedId]);

  useAnimatedReaction(
    () => pillsSessionLive(sessionMotion),
    (live, before) => {
      if (live === (before ?? false)) return;
      selectorMode.set(withTiming(live ? 1 : 0, { duration: SELECTOR_FADE_MS, easing: SELECTOR_FADE_EASING }));
    },
  );
  useAnimatedReaction(
    () => ({
      pick: barPickSV.get(),
      follows: barPickFollows({ live: pillsSessionLive(sessionMotion), mode: selectorMode.get() }),
    }),
    ({ pick, follows }) => {
      if (follows && selectorActiveIdSV.get() !== pick) selectorActiveIdSV.set(pick);
    },
  );
  return sessionLive;
}

/** Hides the colour gradients at the bar's ends while the screen behind the bar is dimmed, as they would stand out. */
export function useEdgeFadeStyle({ reorderScrimSV }: BarValues) {
  const edgeFadeOpacity = useSharedValue(1);
  useAnimatedReaction(
    () => pillsSessionLive(sessionMotion) || reorderScrimSV.get() === 1,
    (scrimUnderBar, before) => {
      if (scrimUnderBar === (before ?? false)) return;
      edgeFadeOpacity.set(scrimUnderBar ? 0 : withTiming(1, EDGE_FADE));
    },
  );
  return useAnimatedStyle(() => ({ opacity: edgeFadeOpacity.get() }));
}
