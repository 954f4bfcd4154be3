import type { ThunkDispatch, UnknownAction } from '@reduxjs/toolkit';
import { countUnsyncedChanges } from '../db/changeLog';
import { getSyncMeta } from '../db/syncMeta';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import type { RootState } from '../store/state';
import { abandonSignIn, logoutUser } from '../sync/account';
import { isSessionLoss } from '../sync/apiClient';
import { accountReachedPhone } from '../sync/localWipe';

type Dispatch = ThunkDispatch<RootState, undefined, UnknownAction>;

const readMeta = () => getSyncMeta().catch(() => null);

/** What the user loses if the last push fails; null: the changes could not be counted. */
export function signOutMessage(email: string | null | undefined, unsynced: number | null): string {
  const who = `Signed in as ${email ?? ''}`;
  if (unsynced === 0) return who;
  if (unsynced === null)
    return `${who}\n\nTolvo will try to sync before signing out — if that fails, changes that haven’t synced yet will be lost.`;
  const [phrase, pronoun] = unsynced === 1 ? ['change hasn’t', 'it'] : ['changes haven’t', 'they'];
  return `${who}\n\n${unsynced} ${phrase} synced yet. Tolvo will try to sync before signing out — if that fails, ${pronoun} will be lost.`;
}

/** Signs out and wipes the phone, or says that this failed. */
export async function signOut(dispatch: Dispatch): Promise<void> {
  const outcome = await dispatch(logoutUser());
  // Who signed out twice may have signed in again before the first time was through.
  if (logoutUser.fulfilled.match(outcome) || isSessionLoss(outcome.error)) return;
  device().alerts.show({ title: i18n.t('auth.signOutFailed.title'), message: i18n.t('auth.signOutFailed.body') });
}

export async function confirmSignOut(dispatch: Dispatch, email: string | null | undefined): Promise<void> {
  // What never reached the account stays on the phone, so nothing of it can be lost.
  const staysHere = !accountReachedPhone(await readMeta());
  const unsynced = staysHere ? 0 : await countUnsyncedChanges().catch(() => null);
  device().alerts.show({
    title: 'Sign Out',
    message: signOutMessage(email, unsynced),
    buttons: [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Sign Out', style: 'destructive', onPress: () => void signOut(dispatch) },
    ],
  });
}

/** An account whose data never reached this phone is left without a question, and the phone keeps what it holds. */
export async function signOutOfUnverifiedAccount(dispatch: Dispatch, email: string | null | undefined): Promise<void> {
  if (accountReachedPhone(await readMeta())) await confirmSignOut(dispatch, email);
  else await dispatch(abandonSignIn());
}
