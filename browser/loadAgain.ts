/**
 * Reloads the page after a file was missing. If a newer version of the app is waiting, its service worker takes over
 * first, since it has all files of that version.
 */
export async function loadAgain(): Promise<void> {
  const waiting = (await navigator.serviceWorker?.getRegistration())?.waiting;
  waiting?.postMessage('skipWaiting');
  setTimeout(() => location.reload(), waiting ? 500 : 0);
}
