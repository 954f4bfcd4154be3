import type { TFunction } from 'i18next';
import { ApiError } from '../sync/apiError';

/** Stands in for the email address, to find where to split the translated text. No translation contains this mark. */
const EMAIL_MARK = '\u2063@\u2063';

export function bodyAround(t: TFunction): { before: string; after: string } {
  const [before, after = ''] = t('auth.verifyEmail.body', { email: EMAIL_MARK }).split(EMAIL_MARK);
  return { before, after };
}

export function resendFailureKey(error: unknown) {
  const isLimit = error instanceof ApiError && error.status === 429 && error.code === 'RATE_LIMITED';
  if (!isLimit) return 'auth.verifyEmail.sendFailed';
  return error.window === 'day' ? 'auth.verifyEmail.tooManyDay' : 'auth.verifyEmail.tooManyHour';
}
