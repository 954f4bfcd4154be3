import i18next, { type ParseKeys } from 'i18next';
import { initReactI18next } from 'react-i18next';
import { setDateLocale } from '../lib/dates';
import { device } from '../platform/device';
import { enTranslation } from './en';
import { FALLBACK_LANGUAGE, type Language, languageOf } from './languages';
import { ltTranslation } from './lt';

/** The key of a text in the catalogues. */
export type TextKey = ParseKeys;

/** What each language says by the keys of the texts. */
export const CATALOGUES = {
  en: { translation: enTranslation },
  lt: { translation: ltTranslation },
} satisfies Record<Language, object>;

/** The one translation instance. Its `language`, such as "en-GB-u-ca-gregory", is also the locale for dates that a screen formats itself. */
const i18n = i18next.createInstance();

/** None where the device cannot tell, which keeps nobody from starting the app. */
function spokenTags(): string[] {
  try {
    return device().locale.languageTags();
  } catch {
    return [];
  }
}

/**
 * The language that is set, else the first of the user's own: a German phone with Lithuanian second shows English. Where
 * the phone speaks it too, it has the phone's form, for the British write dates in another way than Americans. Some phones'
 * forms have another calendar, such as an iPhone's English in Saudi Arabia, but the app's days are Gregorian.
 */
function localeFor(languageSetting: string | null): string {
  const tags = spokenTags();
  const language = languageSetting || (languageOf(tags[0]) ?? FALLBACK_LANGUAGE);
  const tag = tags.find((spoken) => languageOf(spoken) === language);
  return tag ? new Intl.Locale(tag, { calendar: 'gregory' }).toString() : language;
}

/** Texts are there as soon as this returns. A stored language without a catalogue stays current and shows English. */
export function initI18n(languageSetting: string | null): typeof i18n {
  const language = localeFor(languageSetting);
  void i18n.use(initReactI18next).init({
    lng: language,
    fallbackLng: FALLBACK_LANGUAGE,
    resources: CATALOGUES,
    nsSeparator: false,
    interpolation: { escapeValue: false },
    react: { useSuspense: false },
    initAsync: false,
  });
  setDateLocale(language);
  return i18n;
}

/** Complete when it returns; null or an empty text lets the device decide again. */
export function changeLanguage(languageSetting: string | null): void {
  const language = localeFor(languageSetting);
  void i18n.changeLanguage(language);
  setDateLocale(language);
}

export default i18n;
