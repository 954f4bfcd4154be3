/**
 * Reloads a page that comes back from the back/forward cache, since the database and the history have moved on. To be
 * called by the page's first script: its listeners must run first, to keep the event from all others.
 */
export function restartWhenBroughtBack(): void {
  let isCached = false;
  addEventListener('pagehide', (event) => {
    isCached = (event as PageTransitionEvent).persisted;
  });
  const restart = (event: Event) => {
    if (!isCached || document.visibilityState === 'hidden') return;
    event.stopImmediatePropagation();
    location.reload();
  };
  // Browsers disagree on which of these events comes first.
  addEventListener('visibilitychange', restart, true);
  addEventListener('pageshow', restart, true);
}
