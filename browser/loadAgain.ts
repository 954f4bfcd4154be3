/** What is stored here may lack a part, and the service may have no more than a newer version: one that waits comes in first. */
export async function loadAgain(): Promise<void> {
  const waiting = (await navigator.serviceWorker?.getRegistration())?.waiting;
  waiting?.postMessage('skipWaiting');
  setTimeout(() => location.reload(), waiting ? 500 : 0);
}
