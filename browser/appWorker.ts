// The page's side of the service worker, which keeps the app's files for a start without a network.
import { isAtRest } from './openWork';
import { restart } from './restart';

const TAKE_OVER_PATIENCE_MS = 1000;

/** Resolves to true once another service worker controls the page, or to false when none does in time. */
const newController = () =>
  new Promise<boolean>((resolve) => {
    navigator.serviceWorker.addEventListener('controllerchange', () => resolve(true), { once: true });
    setTimeout(resolve, TAKE_OVER_PATIENCE_MS, false);
  });

/** Safari 17 lets no service worker read stored files, so ours asks the page, whose own worker may read them. */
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
    // On a stalled connection `register` may never answer. The app then starts with the files that are here.
    const patience = new Promise<null>((resolve) => void setTimeout(resolve, TAKE_OVER_PATIENCE_MS, null));
    const active = (await Promise.race([serviceWorker.register(script, { type: 'module' }), patience]))?.active;
    // On a first visit nothing needs the worker yet; it takes control of the page once it is installed.
    if (!active) return;
    // After a forced reload the worker does not control the page until it claims it.
    const controlled = newController();
    active.postMessage('claim');
    await controlled;
    return;
  }

  // The browser looks for a newer version by itself, a second after each load. One found last time is waiting here.
  const newer = (await serviceWorker.getRegistration())?.waiting;
  if (!newer) return;
  const replaced = newController();
  newer.postMessage('skipWaiting');
  if (!(await replaced)) return;
  location.reload();
  await new Promise(() => {});
}

/** Lets a newer version take over while nobody sees the page, so that the next load already uses it. */
async function renewUnseen(): Promise<void> {
  const registration = await navigator.serviceWorker.getRegistration();
  await registration?.update();
  const { installing } = registration ?? {};
  if (installing) await new Promise((resolve) => installing.addEventListener('statechange', resolve, { once: true }));
  // Not while the page is in use again: its requests can keep the old worker from giving way until the page is gone.
  if (document.visibilityState === 'hidden') registration?.waiting?.postMessage('skipWaiting');
}

/**
 * Looks for a newer version whenever the app goes to the background. Browsers look only when a page loads, which an app
 * on the home screen hardly ever does. The page restarts with it once the user comes back with nothing unfinished.
 */
function renewWhenPutAside(): void {
  const { serviceWorker } = navigator;
  let { controller } = serviceWorker;
  let isReplaced = false;
  serviceWorker.addEventListener('controllerchange', () => {
    // The first controller of a page without one has the page's own version, so it replaces nothing.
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
 * Await this before anything is drawn: a newer version that was found during the last use takes over, with one reload.
 * One found later waits for the next start or return to the app, and never interrupts an edit.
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
