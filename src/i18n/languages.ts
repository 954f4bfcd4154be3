/** A language is added here; the type check then names every place that has yet to speak it. */
export const LANGUAGES = ['en', 'lt'] as const;

export type Language = (typeof LANGUAGES)[number];

export const FALLBACK_LANGUAGE = 'en' satisfies Language;

/** The language that the app speaks for a language tag such as "lt-LT". Null: none. */
export function languageOf(tag: string | null | undefined): Language | null {
  const code = tag?.split(/[-_]/)[0].toLowerCase();
  return LANGUAGES.find((language) => language === code) ?? null;
}

/** For the few words that a module keeps beside the catalogues. */
export const wordsIn = <Words>(words: Record<Language, Words>, tag: string): Words =>
  words[languageOf(tag) ?? FALLBACK_LANGUAGE];
