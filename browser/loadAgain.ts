/** The cache may lack a file, and the service may have only those of a newer version: one that waits takes over first. */
export async function loadAgain(): Promise<void> {
  const waiting = (await navigator.serviceWorker?.getRegistration())?.waiting;
  waiting?.postMessage('skipWaiting');
  setTimeout(() => location.reload(), waiting ? 500 : 0);
}
