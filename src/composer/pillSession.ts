import { useEffect, useLayoutEffect } from 'react';
import {
  type SharedValue,
  useAnimatedReaction,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { COMPOSER_FIELD_FLAP, composerFieldSV, composerMenuVisibleSV, flapBaseSV } from '../ui/sessionMotion';
import { pillWashSV } from '../ui/sessionSurfaces';
import {
  actionMenuHeightSV,
  flapProgressSV,
  liveKeyboardHeightSV,
  restingGapSV,
  sheetStandInSV,
} from '../ui/uiSharedValues';
import type { FieldInks } from './ComposerField';
import { dockSeenDress, type PillDress } from './pillDress';
import { ENTRANCE_LAYOUT_MS, flapShown, washCapFor, washProgressFor } from './sessionEntrance';

/** Once the pill has taken on this share of its list's colour, the text changes to colours that are legible on it. */
const WASH_TAKES_INKS = 0.5;

interface PillSession {
  isFlap: boolean;
  dress: PillDress;
  /** The controls that the pill for new tasks will show once its writing session begins. */
  sessionDress?: PillDress;
  /** The controls that the pill for edits shows. This may change ahead of a render. */
  dressSV?: SharedValue<PillDress | null>;
  restInk: string;
}

/** The controls that the pill shows, and how far it has taken on its list's colour. Both change ahead of a render. */
export function usePillSession({ isFlap, dress, sessionDress = dress, dressSV, restInk }: PillSession) {
  const focusProgress = useSharedValue(0);
  const { live } = dress;
  useEffect(() => focusProgress.set(withTiming(live, { duration: ENTRANCE_LAYOUT_MS })), [live, focusProgress]);

  // `useDerivedValue` follows only animated values that its own function mentions. Functions that are called there
  // therefore get the values as arguments.
  const flapHolds = useDerivedValue(() => composerFieldSV.get() === COMPOSER_FIELD_FLAP);
  const dockSession = useDerivedValue(
    () => composerMenuVisibleSV.get() === 1 && composerFieldSV.get() !== COMPOSER_FIELD_FLAP,
  );
  const flapReach = useDerivedValue(() =>
    flapShown({
      seat: actionMenuHeightSV.get(),
      keyboard: liveKeyboardHeightSV.get(),
      standIn: sheetStandInSV.get(),
      flap: flapProgressSV.get(),
      flapBase: flapBaseSV.get(),
      inset: restingGapSV.get(),
    }),
  );

  const washReady = useSharedValue(0);
  const dockDresses = useSharedValue({ rendered: dress, session: sessionDress });
  useLayoutEffect(
    () => dockDresses.set({ rendered: dress, session: sessionDress }),
    [dress, sessionDress, dockDresses],
  );
  const seenDress = useDerivedValue((): PillDress | null => {
    if (dressSV) return dressSV.get();
    return dockSeenDress({ ...dockDresses.get(), ahead: dockSession.get() && washReady.get() === 1 });
  });

  const washCap = useSharedValue(0);
  useAnimatedReaction(
    () =>
      washCapFor({
        session: dockSession.get(),
        flapHolds: flapHolds.get(),
        flap: flapReach.get(),
        focus: focusProgress.get(),
        ready: washReady.get() === 1,
        held: washCap.get(),
      }),
    (cap) => {
      if (!isFlap && cap !== washCap.get()) washCap.set(cap);
    },
  );
  const washProgress = useDerivedValue(() => {
    if (isFlap) return 1;
    return washProgressFor({
      session: dockSession.get(),
      flap: flapReach.get(),
      focus: focusProgress.get(),
      ready: washReady.get() === 1,
      held: washCap.get(),
    });
  });

  const restInkSV = useSharedValue(restInk);
  useLayoutEffect(() => restInkSV.set(restInk), [restInk, restInkSV]);
  const inks = useDerivedValue((): FieldInks | null => {
    if (isFlap) return null;
    const colors = pillWashSV.get();
    return colors?.textInk && washProgress.get() >= WASH_TAKES_INKS
      ? { ink: colors.textInk, placeholderInk: colors.placeholderInk }
      : { ink: restInkSV.get(), placeholderInk: restInkSV.get() };
  });

  return { focusProgress, washReady, seenDress, washProgress, inks };
}
