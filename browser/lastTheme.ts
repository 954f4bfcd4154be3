/**
 * Applies the theme that the app had last, since the database is read too late for the launch screen. The build also
 * inlines this function into the page, so it must not refer to anything outside itself.
 */
export function showLastTheme(): void {
  const theme = localStorage.getItem('tolvo.theme');
  if (theme) document.documentElement.dataset.theme = theme;
}

export function keepTheme(theme: string): void {
  localStorage.setItem('tolvo.theme', theme);
  showLastTheme();
}
