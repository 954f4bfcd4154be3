import type { NavigationState, PartialState } from '@react-navigation/native';
import { useState } from 'react';
import { device } from '../platform/device';
import { VERIFY_EMAIL_ROUTE } from './emailGateReset';
import { navigationRef } from './navigation';

/**
 * How many screens the back button can close, nested stacks included. The result is 0 on the verification screen, as
 * the user must not get to the screens below it: "back" then leaves the app.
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

/** Lets the device's back button close the top screen. Returns a function to call after each navigation. */
export function useDeviceBack(): () => void {
  const [sync] = useState(() => device().back.followNavigation({ depth, back }));
  return sync;
}
