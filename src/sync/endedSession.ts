import i18n, { type TextKey } from '../i18n/i18n';
import { device } from '../platform/device';
import { getStore } from '../store/access';
import { AuthManager } from './authManager';
import type { forceSignOut } from './authSlice';
import { clearForEndedSession } from './localWipe';
import { latchSignOut } from './sessionEvents';

export interface SignedOutNotice {
  reason?: string;
  kept: boolean;
}

const REASON_KEYS = new Map<string, TextKey>([
  ['account_deleted', 'auth.signedOut.bodyAccountDeleted'],
  ['address_claimed', 'auth.signedOut.bodyAddressClaimed'],
]);

function signedOutBody(translate: (key: TextKey) => string, { reason, kept }: SignedOutNotice): string {
  const body = translate(REASON_KEYS.get(reason ?? '') ?? 'auth.signedOut.body');
  return kept ? `${body} ${translate('auth.signedOut.keptLocal')}` : body;
}

/**
 * Ends the session on this device after the service has ended it: wipes or keeps the local data, clears the tokens and
 * tells the user. When the wipe fails, the user stays signed in, so that the app's next start tries again.
 */
export async function endSessionLocally(options: { reason?: string; tokensMustClear: boolean }): Promise<void> {
  latchSignOut();
  let outcome: 'wiped' | 'kept';
  try {
    outcome = await clearForEndedSession();
  } catch (error) {
    console.warn('[auth] wiping local data failed after the session ended', error);
    device().alerts.show({ title: i18n.t('auth.wipeFailed.title'), message: i18n.t('auth.wipeFailed.body') });
    return;
  }
  try {
    await AuthManager.clearTokens();
  } catch (error) {
    if (options.tokensMustClear) throw error;
    console.warn('[WS] clearTokens failed after kick', error);
  }
  getStore()?.dispatch({ type: 'auth/forceSignOut', payload: undefined } satisfies ReturnType<typeof forceSignOut>);
  device().alerts.show({
    title: i18n.t('auth.signedOut.title'),
    message: signedOutBody((key) => i18n.t(key), { reason: options.reason, kept: outcome === 'kept' }),
  });
}
