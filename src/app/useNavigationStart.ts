import { useCallback } from 'react';
import { useSelector } from 'react-redux';
import { device } from '../platform/device';
import { getStore } from '../store/access';
import type { RootState } from '../store/state';
import { selectEmailGated } from '../sync/emailGate';
import { navigationRef } from './navigation';
import { applyEmailGate } from './useEmailGateKeeper';

/**
 * Returns the function to call once the navigation is ready. It shows the app, and opens the verification or onboarding
 * screen if needed.
 */
export function useNavigationStart(): () => void {
  const hasCompletedOnboarding = useSelector((state: RootState) => state.settings.hasCompletedOnboarding);
  return useCallback(() => {
    device().launchScreen.hide();
    const state = getStore()?.getState();
    if (state && selectEmailGated(state)) applyEmailGate(true);
    else if (!hasCompletedOnboarding) navigationRef.navigate('Onboarding');
  }, [hasCompletedOnboarding]);
}
