import type { TFunction } from 'i18next';

const MOST_MINUTES = 24 * 60 - 1;

/** A text that says how long before its set time a reminder rings. In hours only if no minutes are left over. */
export function leadTimeText(minutes: number | null | undefined, t: TFunction): string {
  if (!minutes) return t('notifyBefore.atTime');
  if (minutes < 60 || minutes % 60) return t('notifyBefore.readableMinutes', { count: minutes });
  return t('notifyBefore.readableHour', { count: minutes / 60 });
}

/** The number of minutes that the user has typed, or null unless it is at least 1 and less than a whole day. */
export function customMinutes(text: string): number | null {
  const minutes = Number.parseInt(text, 10);
  return minutes >= 1 && minutes <= MOST_MINUTES ? minutes : null;
}
