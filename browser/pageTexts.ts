import { wordsIn } from '../src/i18n/languages';
import { PAGE_WORDS } from './pageWords';

const textsIn = (language: string) => wordsIn(PAGE_WORDS, language);

export const pageTexts = textsIn(navigator.language);

/** The page's own texts in the app's language, which is only known once the app runs. */
export const textsNow = () => textsIn(document.documentElement.lang);
