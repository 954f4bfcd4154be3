import i18n from '../i18n/i18n';
import { ApiError } from '../sync/apiError';

/** What to tell the user: the service's own words for a refusal, else that something went wrong. */
export function refusalText(error: unknown): string {
  return (error instanceof ApiError && error.message) || i18n.t('sharing.genericError');
}
