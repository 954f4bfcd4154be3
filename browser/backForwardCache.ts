/**
 * Reloads a page that the browser brings back from the back/forward cache, since its data is out of date by then. Call
 * this in the page's first script, so that its listeners run before any that would use the old data.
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
  // Browsers send these two events in different orders. The first one reloads the page.
  addEventListener('visibilitychange', restart, true);
  addEventListener('pageshow', restart, true);
}
