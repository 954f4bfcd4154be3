// The page's side of the service worker, which keeps the app's files for a start without a network.
const UPDATE_PATIENCE_MS = 1000;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

const newController = () =>
  new Promise<void>((resolve) =>
    navigator.serviceWorker.addEventListener('controllerchange', () => resolve(), { once: true }),
  );

/** Resolves with a worker that is installed and waits, or with null when there is no newer version. */
async function newerWorker(registration: ServiceWorkerRegistration): Promise<ServiceWorker | null> {
  if (!registration.waiting) await registration.update();
  const installing = registration.installing;
  if (installing) {
    await new Promise<void>((resolve) => {
      installing.onstatechange = () => resolve();
    });
  }
  return registration.waiting;
}

async function joinWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  const registering = serviceWorker.register(import.meta.env.DEV ? '/serviceWorker.ts' : '/serviceWorker.js', {
    type: 'module',
  });
  // The worker keeps the files of this version for as long as the lock is held.
  void navigator.locks.request(new URL(import.meta.url).pathname, { mode: 'shared' }, () => new Promise(() => {}));

  if (!serviceWorker.controller) {
    const { active } = await registering;
    // On a first visit nothing needs the worker yet; it takes the page once it is installed.
    if (!active) return;
    // After a forced reload it leaves the page alone until asked.
    const controlled = newController();
    active.postMessage('claim');
    await Promise.race([controlled, sleep(UPDATE_PATIENCE_MS)]);
    return;
  }

  const newer = await Promise.race([registering.then(newerWorker), sleep(UPDATE_PATIENCE_MS)]);
  if (!newer) return;
  const replaced = newController();
  newer.postMessage('skipWaiting');
  await replaced;
  location.reload();
  await new Promise(() => {});
}

/**
 * To be awaited before anything is drawn: a newer version found in time reloads the page. One found later is taken at
 * the next start, never while something is being edited.
 */
export async function startAppWorker(): Promise<void> {
  try {
    await joinWorker();
  } catch (error) {
    // Without a network there is nothing newer to find; without any worker the app still runs.
    console.warn('no new version could be looked for', error);
  }
}
