import type { NavigationState, PartialState } from '@react-navigation/native';
import { useState } from 'react';
import { device } from '../platform/device';
import { VERIFY_EMAIL_ROUTE } from './emailGateReset';
import { navigationRef } from './navigation';

/**
 * How many screens "back" can leave, also within the settings. Nothing beneath the verification screen may be reached: from
 * there it leaves the app, as from the first screen.
 */
function depth(): number {
  if (!navigationRef.isReady() || navigationRef.getCurrentRoute()?.name === VERIFY_EMAIL_ROUTE) return 0;
  let count = 0;
  let state: NavigationState | PartialState<NavigationState> | undefined = navigationRef.getRootState();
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
