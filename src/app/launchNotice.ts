import i18n, { initI18n } from '../i18n/i18n';
import { wordsIn } from '../i18n/languages';
import { device } from '../platform/device';

// These texts are not among the app's translations, because they must show even when nothing else works.
const TEXTS = {
  en: {
    title: "Tolvo couldn't start",
    message: 'Your days could not be read. Nothing has been deleted.',
    retry: 'Try again',
  },
  lt: {
    title: 'Tolvo nepavyko paleisti',
    message: 'Nepavyko perskaityti jūsų dienų. Niekas neištrinta.',
    retry: 'Bandyti dar kartą',
  },
};

/** Tells the user that the app cannot start, in place of an empty planner, and offers to try again. */
export function showLaunchFailure(retry: () => void): void {
  // The stored language may be unreadable as well, so the device's own language is used.
  if (!i18n.isInitialized) initI18n(null);
  const texts = wordsIn(TEXTS, i18n.language);
  device().launchScreen.showFailure(texts.title, texts.message, texts.retry, retry);
}
