/** Reloads after a file was missing. A newer version that waits takes over first: it brings files of its own. */
export async function loadAgain(): Promise<void> {
  const waiting = (await navigator.serviceWorker?.getRegistration())?.waiting;
  waiting?.postMessage('skipWaiting');
  setTimeout(() => location.reload(), waiting ? 500 : 0);
}
