import type { PAGE_WORDS } from './pageWords';
import type { loadAgain } from './restart';

/**
 * Loads the page's first script once more if it did not arrive. If that fails too, the user is told. The build inlines
 * this function into the page, so it must not refer to anything outside itself.
 */
export function watchFirstScript(words: typeof PAGE_WORDS, tryAgain: typeof loadAgain): void {
  let isSecond = false;
  const part = (name: string) => document.getElementById(`launch-${name}`)!;
  addEventListener(
    'error',
    ({ target }) => {
      if (!(target instanceof HTMLScriptElement)) return;
      if (!isSecond) {
        isSecond = true;
        const again = document.createElement('script');
        again.type = target.type;
        again.crossOrigin = target.crossOrigin;
        again.src = target.src;
        target.replaceWith(again);
        return;
      }
      const language = navigator.language.slice(0, 2) as keyof typeof words;
      const { failedTitle, notLoaded, retry } = words[language] ?? words.en;
      part('title').textContent = failedTitle;
      part('text').textContent = notLoaded;
      part('button').textContent = retry;
      part('button').onclick = tryAgain;
      part('message').hidden = false;
    },
    true,
  );
}
