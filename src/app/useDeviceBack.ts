import { useState } from 'react';
import { device } from '../platform/device';
import { navigationRef } from './navigation';

const depth = () => (navigationRef.isReady() && navigationRef.getRootState()?.index) || 0;

const back = () => {
  if (navigationRef.isReady() && navigationRef.canGoBack()) navigationRef.goBack();
};

/** Lets the device's back button leave the top screen. Gives what to call after each change of the navigation. */
export function useDeviceBack(): () => void {
  const [sync] = useState(() => device().back.followNavigation({ depth, back }));
  return sync;
}
