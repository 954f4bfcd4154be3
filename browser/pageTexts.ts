import { PAGE_WORDS } from './pageWords';

const textsIn = (language: string) => (/^lt\b/i.test(language) ? PAGE_WORDS.lt : PAGE_WORDS.en);

export const pageTexts = textsIn(navigator.language);

/** In the app's language, once it runs. */
export const textsNow = () => textsIn(document.documentElement.lang);
