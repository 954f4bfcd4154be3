import { CommonActions } from '@react-navigation/native';
import { useEffect } from 'react';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { useTolvoStore } from '../store/useTolvoStore';
import { fetchAccount } from '../sync/account';
import { onEmailGateRefusal, selectEmailGated } from '../sync/emailGate';
import { emailGateReset } from './emailGateReset';
import { navigationRef } from './navigation';

export function applyEmailGate(gated: boolean): boolean {
  if (!navigationRef.isReady()) return false;
  const reset = emailGateReset(navigationRef.getRootState(), gated);
  if (reset) navigationRef.dispatch(CommonActions.reset(reset));
  return !!reset;
}

/** Keeps the verification screen on top while the signed-in user's email address is unconfirmed. */
export function useEmailGateKeeper(): void {
  const store = useTolvoStore();
  const gated = useSelector((state: RootState) => selectEmailGated(state));

  useEffect(() => {
    applyEmailGate(gated);
    if (!gated) return;
    return navigationRef.addListener('state', () => void applyEmailGate(true));
  }, [gated]);

  useEffect(() => {
    let refreshing = false;
    return onEmailGateRefusal(() => {
      const state = store.getState();
      if (refreshing || state.auth.isAuthenticated !== true || selectEmailGated(state)) return;
      refreshing = true;
      // If this request fails, it is sent again when the service refuses the next call.
      void store.dispatch(fetchAccount({ afterGateRefusal: true })).finally(() => {
        refreshing = false;
      });
    });
  }, [store]);
}
