import type { TFunction } from 'i18next';
import { usernameErrorKey } from '../lib/usernames';
import { ApiError } from '../sync/apiError';

const COOLDOWN_DAYS = 30;

/** The text for a refused save, and where it shows: under the username, or above the form when `field` is null. */
export function profileFailure(failure: unknown, t: TFunction): { field: 'username' | null; text: string } {
  if (!(failure instanceof ApiError)) return { field: null, text: t('profile.errors.network') };
  const { code, message, reason, retryAfterDays } = failure;
  if (code === 'USERNAME_TAKEN') return { field: 'username', text: message || t(usernameErrorKey('TAKEN')) };
  if (code === 'USERNAME_INVALID' || code === 'USERNAME_RESERVED')
    return { field: 'username', text: message || t(usernameErrorKey(reason ?? 'INVALID_CHARS')) };
  if (code === 'USERNAME_COOLDOWN') {
    const days = retryAfterDays ?? COOLDOWN_DAYS;
    return { field: 'username', text: message || t('profile.username.errors.cooldown', { days }) };
  }
  return { field: null, text: message || t('profile.errors.network') };
}

/** Logs a refusal without its message, which may contain text that the user typed. */
export function logRefusal(what: string, failure: unknown): void {
  if (!(failure instanceof ApiError)) return;
  const { status, code, requestId } = failure;
  console.info(`${what} failed status=`, status, 'code=', code, 'requestId=', requestId);
}
