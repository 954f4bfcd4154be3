import { getStore } from '../src/store/access';

/** What the page itself draws, such as its dialogs and notices, has the theme that the user chose in the app. */
export function followChosenTheme(): void {
  const store = getStore();
  if (!store) return;
  let shown: string | null | undefined;
  const follow = () => {
    const { themeMode } = store.getState().settings;
    if (themeMode === shown) return;
    shown = themeMode;
    document.documentElement.dataset.theme = themeMode ?? 'light';
  };
  store.subscribe(follow);
  follow();
}
