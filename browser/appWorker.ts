// The page's side of the service worker, which keeps the app's files for a start without a network.
import { isAtRest } from './openWork';
import { restart } from './restart';

const TAKE_OVER_PATIENCE_MS = 1000;

/** Resolves once another worker has taken the page, or with false when none does in time. */
const newController = () =>
  new Promise<boolean>((resolve) => {
    navigator.serviceWorker.addEventListener('controllerchange', () => resolve(true), { once: true });
    setTimeout(resolve, TAKE_OVER_PATIENCE_MS, false);
  });

/** Safari 17 keeps stored files from service workers, so that one asks the page, whose own worker may read them. */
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
  // The worker keeps the files of this version for as long as the lock is held.
  void navigator.locks.request(new URL(import.meta.url).pathname, { mode: 'shared' }, () => new Promise(() => {}));

  if (!serviceWorker.controller) {
    const script = import.meta.env.DEV ? '/serviceWorker.ts' : '/serviceWorker.js';
    // A line that carries nothing more must not keep the app from starting with what is here.
    const patience = new Promise<null>((resolve) => void setTimeout(resolve, TAKE_OVER_PATIENCE_MS, null));
    const active = (await Promise.race([serviceWorker.register(script, { type: 'module' }), patience]))?.active;
    // On a first visit nothing needs the worker yet; it takes the page once it is installed.
    if (!active) return;
    // After a forced reload it leaves the page alone until asked.
    const controlled = newController();
    active.postMessage('claim');
    await controlled;
    return;
  }

  // The browser looks for a newer version by itself, a second after the page has loaded. What it finds waits here.
  const newer = (await serviceWorker.getRegistration())?.waiting;
  if (!newer) return;
  const replaced = newController();
  newer.postMessage('skipWaiting');
  if (!(await replaced)) return;
  location.reload();
  await new Promise(() => {});
}

/** Has a newer version take over that has come by then, so that the next load is its own. */
async function renewUnseen(): Promise<void> {
  const registration = await navigator.serviceWorker.getRegistration();
  await registration?.update();
  const { installing } = registration ?? {};
  if (installing) await new Promise((resolve) => installing.addEventListener('statechange', resolve, { once: true }));
  // A worker that is asked for much, as by a page in use, may not make way before that page has gone.
  if (document.visibilityState === 'hidden') registration?.waiting?.postMessage('skipWaiting');
}

/**
 * An app on the home screen is put aside and hardly ever started, and browsers look for a newer version at a start alone.
 * The page goes on with its own files until it comes back to somebody who is in the middle of nothing.
 */
function renewWhenPutAside(): void {
  const { serviceWorker } = navigator;
  let { controller } = serviceWorker;
  let isReplaced = false;
  serviceWorker.addEventListener('controllerchange', () => {
    // The first one has brought the page's own version.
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
 * To be awaited before anything is drawn: a newer version that was found during the last use takes over, with one reload.
 * One found later waits for the next start or return to the app, and never interrupts an edit.
 */
export async function startAppWorker(): Promise<void> {
  try {
    answerForFiles();
    renewWhenPutAside();
    await joinWorker();
  } catch (error) {
    // The app runs without it, as long as there is a network.
    console.warn('the service worker cannot be joined', error);
  }
}
