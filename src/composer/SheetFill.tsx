import { useLayoutEffect, useState } from 'react';
import { useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import { getState } from '../store/access';
import { sessionLiveOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { sheetFillOf, sheetFillSV, useActiveListColor } from '../ui/sessionSurfaces';
import { sessionHasParked, sessionTraces } from './sessionParked';

/** Gives the action sheet the colour of the list being written in, until the sheet has slid away. Draws nothing. */
export function SheetFill() {
  const activeColor = useActiveListColor();
  const live = useSelector((state: RootState) => sessionLiveOf(state.nonPersistent));
  const [held, setHeld] = useState<string | null>(null);
  if (live && held !== activeColor) setHeld(activeColor);
  const color = live ? activeColor : (held ?? activeColor);
  useLayoutEffect(() => sheetFillSV.set(sheetFillOf(color)), [color]);

  const releaseExitColor = () => {
    if (!sessionLiveOf(getState().nonPersistent)) setHeld(null);
  };
  useAnimatedReaction(
    () => sessionHasParked(sessionTraces),
    (parked, before) => {
      if (parked && before === false) scheduleOnRN(releaseExitColor);
    },
  );
  return null;
}
