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

/** Where nearly everybody uses the 24-hour clock. */
const HAS_24_HOURS = /^Europe\/(?!Athens|Dublin|London|Tirane)/;

export function createLocale(): Locale {
  // Screen readers choose their pronunciation by the page's `lang`, and browsers whether to offer a translation.
  i18n.on('languageChanged', () => {
    document.documentElement.lang = i18n.resolvedLanguage ?? 'en';
  });
  // Whether a language uses the 24-hour clock. Cached, since lists ask for each time of day that they show.
  const clocks = new Map<string, boolean>();
  const timeZone = followZone();
  const timeZoneChanges = new Listeners();
  // No browser reports a new time zone, so the app checks every minute.
  eachMinute(() => timeZoneChanges.tell());
  return {
    languageTags: () => [...navigator.languages],
    uses24HourClock: () => {
      const { language } = navigator;
      // Browsers keep the system's clock setting to themselves, and many people outside America read American English.
      if (/^en(-US)?$/.test(language)) return HAS_24_HOURS.test(timeZone());
      if (!clocks.has(language)) {
        const { hour12 } = new Intl.DateTimeFormat(language, { hour: 'numeric' }).resolvedOptions();
        clocks.set(language, !hour12);
      }
      return clocks.get(language)!;
    },
    timeZone,
    onTimeZoneChange: (callback) => timeZoneChanges.add(callback),
  };
}
