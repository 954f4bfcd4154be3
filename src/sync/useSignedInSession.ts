import { useEffect } from 'react';
import { useSelector } from 'react-redux';
import { pauseTelemetryForSignOut, reconcileTelemetryConsent } from '../diagnostics/telemetryConsent';
import { device } from '../platform/device';
import { attachmentsSeam } from '../seams/attachments';
import { notificationsSeam } from '../seams/notifications';
import type { RootState } from '../store/state';
import { telemetry } from '../telemetry/telemetry';
import { selectEmailGated } from './emailGate';
import {
  dropFollowUpOf,
  handleAppStateChange,
  handleRemoteSyncSignal,
  handleSynced,
  refetchAll,
  syncAndRehydrate,
} from './foregroundPass';
import { registerPushToken, subscribePushTokenRefresh } from './pushManager';
import { onTokenRefreshed } from './sessionEvents';
import { onSynced, schedulePush } from './syncEngine';
import { WebSocketClient } from './webSocketClient';

/**
 * Syncs whenever the network comes back. The first report only tells whether there is a network, so it starts no sync.
 */
function followNetwork(): () => void {
  let wasOnline: boolean | null = null;
  const subscription = device().network.onChange(({ connected, reachable }) => {
    const online = connected && reachable !== false;
    if (wasOnline === false && online) {
      console.info('[App] network is back, scheduling a push');
      schedulePush();
      // A socket from before the interruption may be half-open: it seems connected, but receives nothing any more.
      WebSocketClient.reconnect();
    }
    wasOnline = online;
  });
  return () => subscription.remove();
}

/** Starts all that keeps a verified user's app in sync with the service. Returns a function that stops it. */
function startDrivers(): () => void {
  const mount = {};
  void reconcileTelemetryConsent();
  void syncAndRehydrate().then(() => attachmentsSeam.call.resumeUploadsHeldByGate());
  WebSocketClient.start();
  registerPushToken().catch((error) => console.warn('[App] push registration failed', error));
  refetchAll((text) => (error) => console.warn(text, error));

  const arrivals = notificationsSeam.call.startNotificationArrivals();
  const remoteSignal = device().events?.onRemoteSyncSignal(() => void handleRemoteSyncSignal());
  const lifecycle = device().lifecycle.onChange((state) => handleAppStateChange(state, mount));
  const ends = [
    () => dropFollowUpOf(mount),
    () => lifecycle.remove(),
    followNetwork(),
    onTokenRefreshed(() => WebSocketClient.reconnect()),
    onSynced(handleSynced),
    subscribePushTokenRefresh(),
    () => arrivals.remove(),
    () => remoteSignal?.remove(),
    () => WebSocketClient.stop(),
  ];
  return () => {
    for (const end of ends) end();
  };
}

/** Runs the sync, the live channel and their listeners while a user with a confirmed email address is signed in. */
export function useSignedInSession(): void {
  const isAuthenticated = useSelector((state: RootState) => state.auth.isAuthenticated);
  const gated = useSelector((state: RootState) => selectEmailGated(state));

  useEffect(() => {
    if (isAuthenticated && !gated) return startDrivers();
    WebSocketClient.stop();
    if (isAuthenticated) return;
    telemetry.setUserId(null);
    pauseTelemetryForSignOut();
  }, [isAuthenticated, gated]);
}
