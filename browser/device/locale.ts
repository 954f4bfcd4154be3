import type { Locale } from '../../src/platform/system';

export function createLocale(): Locale {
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
