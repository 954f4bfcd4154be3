import i18n from '../../src/i18n/i18n';
import type { Locale } from '../../src/platform/system';
import { Listeners } from './listeners';
import { eachMinute } from './minuteClock';

/** The zone's name is dear to find, and lists ask with every drawing: what the clocks show there tells whether it is another. */
function followZone(): () => string {
  let known = { clocks: '', zone: '' };
  return () => {
    const clocks = [0, 6].map((month) => new Date(2026, month).getTimezoneOffset()).join();
    if (clocks !== known.clocks) known = { clocks, zone: new Intl.DateTimeFormat().resolvedOptions().timeZone };
    return known.zone;
  };
}

export function createLocale(): Locale {
  // Screen readers pronounce the page by it, and the browser offers a translation or not.
  i18n.on('languageChanged', () => {
    document.documentElement.lang = i18n.resolvedLanguage ?? 'en';
  });
  // Lists ask for each time they write, and a format is dear to make.
  const clocks = new Map<string, boolean>();
  const timeZoneChanges = new Listeners();
  // No browser tells of them.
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
