import i18n from '../../src/i18n/i18n';
import type { Locale } from '../../src/platform/system';
import { Listeners } from './listeners';
import { eachMinute } from './minuteClock';

/** The zone's name is slow to find and needed in every render, so it is only read again when the UTC offsets change. */
function followZone(): () => string {
  let known = { clocks: '', zone: '' };
  return () => {
    const clocks = [0, 6].map((month) => new Date(2026, month).getTimezoneOffset()).join();
    if (clocks !== known.clocks) known = { clocks, zone: new Intl.DateTimeFormat().resolvedOptions().timeZone };
    return known.zone;
  };
}

export function createLocale(): Locale {
  // Screen readers choose their pronunciation by the page's `lang`, and browsers whether to offer a translation.
  i18n.on('languageChanged', () => {
    document.documentElement.lang = i18n.resolvedLanguage ?? 'en';
  });
  // Whether a language uses the 24-hour clock. Cached, since lists ask for each time of day that they show.
  const clocks = new Map<string, boolean>();
  const timeZoneChanges = new Listeners();
  // No browser reports a new time zone, so the app checks every minute.
  eachMinute(() => timeZoneChanges.tell());
  return {
    languageTags: () => [...navigator.languages],
    uses24HourClock: () => {
      const { language } = navigator;
      if (!clocks.has(language)) {
        const { hour12 } = new Intl.DateTimeFormat(language, { hour: 'numeric' }).resolvedOptions();
        clocks.set(language, !hour12);
      }
      return clocks.get(language)!;
    },
    timeZone: followZone(),
    onTimeZoneChange: (callback) => timeZoneChanges.add(callback),
  };
}
