/**
 * Gives the page the theme that the app had last: the database is read too late for the launch screen. It is an inline
 * script of the page as well, so it may name nothing outside itself.
 */
export function showLastTheme(): void {
  const theme = localStorage.getItem('tolvo.theme');
  if (theme) document.documentElement.dataset.theme = theme;
}

export function keepTheme(theme: string): void {
  localStorage.setItem('tolvo.theme', theme);
  showLastTheme();
}
