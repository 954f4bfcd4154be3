/**
 * A browser keeps a page that is left, for "Back", and brings it back as it was: with old days, while the database and the
 * history have gone on. It starts anew before any other part of it wakes, so this is to be called by the page's first script.
 */
export function restartWhenBroughtBack(): void {
  let isLeft = false;
  addEventListener('pagehide', (event) => {
    isLeft = (event as PageTransitionEvent).persisted;
  });
  const restart = (event: Event) => {
    if (!isLeft || document.visibilityState === 'hidden') return;
    event.stopImmediatePropagation();
    location.reload();
  };
  // Browsers do not agree on which comes first.
  addEventListener('visibilitychange', restart, true);
  addEventListener('pageshow', restart, true);
}
