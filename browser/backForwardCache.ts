/**
 * The back/forward cache brings a page back as it was: with old days, while the database and the history have gone on. It
 * starts anew before any other part of it wakes, so this is to be called by the page's first script.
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
  // Browsers do not agree on which comes first.
  addEventListener('visibilitychange', restart, true);
  addEventListener('pageshow', restart, true);
}
