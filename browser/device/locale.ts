import i18n from '../../src/i18n/i18n';
import type { Locale } from '../../src/platform/system';

export function createLocale(): Locale {
  // Screen readers pronounce the page by it, and the browser offers a translation or not.
  i18n.on('languageChanged', () => {
    document.documentElement.lang = i18n.resolvedLanguage ?? 'en';
  });
  // Lists ask for each time they write, and a format is dear to make.
  const clocks = new Map<string, boolean>();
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
    timeZone: () => new Intl.DateTimeFormat().resolvedOptions().timeZone,
  };
}
