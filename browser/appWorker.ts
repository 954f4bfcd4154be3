// The page's side of the service worker, which keeps the app's files for a start without a network.
import { isAtRest } from './openWork';
import { reloadOnce, restart } from './restart';

const TAKE_OVER_PATIENCE_MS = 1000;

/** Resolves to true once another service worker controls the page, or to false when none does in time. */
const newController = () =>
  new Promise<boolean>((resolve) => {
    navigator.serviceWorker.addEventListener('controllerchange', () => resolve(true), { once: true });
    setTimeout(resolve, TAKE_OVER_PATIENCE_MS, false);
  });

/** Reads files of the origin private file system for the service worker, which has no access to it in Safari 17. */
function answerForFiles(): void {
  let reader: Worker | undefined;
  navigator.serviceWorker.addEventListener('message', ({ data, ports }) => {
    if (!data?.askedFile) return;
    reader ??= new Worker(new URL('./storedFilesWorker.ts', import.meta.url), { type: 'module' });
    reader.postMessage(data.askedFile, [...ports]);
  });
}

async function joinWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  // While this lock is held, the service worker keeps the cached files of this version.
  void navigator.locks.request(new URL(import.meta.url).pathname, { mode: 'shared' }, () => new Promise(() => {}));

  if (!serviceWorker.controller) {
    const script = import.meta.env.DEV ? '/serviceWorker.ts' : '/serviceWorker.js';
    // On a stalled connection `register` may never answer. The app then starts without the service worker.
    const patience = new Promise<null>((resolve) => void setTimeout(resolve, TAKE_OVER_PATIENCE_MS, null));
    const active = (await Promise.race([serviceWorker.register(script, { type: 'module' }), patience]))?.active;
    // On a first visit no service worker is active yet. The new one takes control by itself once it is installed.
    if (!active) return;
    // After a forced reload no service worker controls the page, so the active one is told to take control.
    const controlled = newController();
    active.postMessage('claim');
    await controlled;
    return;
  }

  // A newer version that the browser found after the last load is still waiting. It takes over now.
  const newer = (await serviceWorker.getRegistration())?.waiting;
  if (!newer) return;
  const replaced = newController();
  newer.postMessage('skipWaiting');
  if (!(await replaced)) return;
  reloadOnce();
  await new Promise(() => {});
}

/** Lets a newer version take over while nobody sees the page, so that the next load already uses it. */
async function renewUnseen(): Promise<void> {
  const registration = await navigator.serviceWorker.getRegistration();
  await registration?.update();
  const { installing } = registration ?? {};
  if (installing) await new Promise((resolve) => installing.addEventListener('statechange', resolve, { once: true }));
  // Only while the page is hidden: when it is in use, its requests can hold up the takeover until the page closes.
  if (document.visibilityState === 'hidden') registration?.waiting?.postMessage('skipWaiting');
}

/**
 * Looks for a newer version whenever the app goes to the background, since browsers look only when a page loads. Once
 * the user comes back with nothing unfinished, the page restarts with the new version.
 */
function renewWhenPutAside(): void {
  const { serviceWorker } = navigator;
  let { controller } = serviceWorker;
  let isReplaced = false;
  serviceWorker.addEventListener('controllerchange', () => {
    // The first worker to control the page has the page's own version. Only one that replaces it means a newer version.
    isReplaced ||= !!controller;
    controller = serviceWorker.controller;
  });
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden')
      renewUnseen().catch((error) => console.info('no newer version can be looked for', error));
    else if (isReplaced && isAtRest()) restart();
  });
}

/**
 * Await this before anything is drawn. A newer version that was found during the last use takes over here, with one
 * reload. One found later takes over at the next start, or when the user returns to the app with nothing unfinished.
 */
export async function startAppWorker(): Promise<void> {
  try {
    answerForFiles();
    renewWhenPutAside();
    await joinWorker();
  } catch (error) {
    // Without the service worker the app still runs, but only online.
    console.warn('the service worker cannot be joined', error);
  }
}
