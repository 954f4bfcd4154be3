/** Add a new language here. The type check then reports every place that lacks its texts. */
export const LANGUAGES = ['en', 'lt'] as const;

export type Language = (typeof LANGUAGES)[number];

export const FALLBACK_LANGUAGE = 'en' satisfies Language;

/** The app's language for a tag such as "lt-LT", or null if the app does not have it. */
export function languageOf(tag: string | null | undefined): Language | null {
  const code = tag?.split(/[-_]/)[0].toLowerCase();
  return LANGUAGES.find((language) => language === code) ?? null;
}

/** Picks the words for a language tag. For modules that keep a few words of their own outside the catalogues. */
export const wordsIn = <Words>(words: Record<Language, Words>, tag: string): Words =>
  words[languageOf(tag) ?? FALLBACK_LANGUAGE];
