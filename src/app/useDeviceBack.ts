import type { NavigationState, PartialState } from '@react-navigation/native';
import { useState } from 'react';
import { device } from '../platform/device';
import { navigationRef } from './navigation';

/** How many screens lie under the top one, also within the settings. */
function depth(): number {
  let count = 0;
  let state: NavigationState | PartialState<NavigationState> | undefined = navigationRef.isReady()
    ? navigationRef.getRootState()
    : undefined;
  while (state) {
    const index: number = state.index ?? 0;
    count += index;
    state = state.routes[index].state;
  }
  return count;
}

const back = () => {
  if (navigationRef.isReady() && navigationRef.canGoBack()) navigationRef.goBack();
};

/** Lets the device's back button leave the top screen. Gives what to call after each change of the navigation. */
export function useDeviceBack(): () => void {
  const [sync] = useState(() => device().back.followNavigation({ depth, back }));
  return sync;
}
