import { askPages } from './askPages';
import { openNotification, tellOfClosed } from './notificationClicks';
import { answerPicture, answerStoredFile, STORED_FILES } from './storedFiles';

declare const self: ServiceWorkerGlobalScope & {
  /** Put in front of this script by the build; the dev server has none. */
  appBuild?: { version: string; files: string[] };
};

const { version, files } = self.appBuild ?? { version: 'dev', files: [] };
const CACHE_PREFIX = 'app-';
const cacheName = CACHE_PREFIX + version;

/** A name under this path holds a hash of the content, so the file never changes. */
const FIXED_FILES = '/assets/';

/** Downloads only files that neither the previous version nor the page has fetched already. */
async function keepFile(cache: Cache, file: string): Promise<void> {
  if (!file.startsWith(FIXED_FILES)) return cache.add(new Request(file, { cache: 'no-cache' }));
  const known = await caches.match(file);
  return known ? cache.put(file, known) : cache.add(new Request(file, { cache: 'force-cache' }));
}

async function keepFiles(): Promise<void> {
  const cache = await caches.open(cacheName);
  await Promise.all(files.map((file) => keepFile(cache, file)));
}

/** Deletes old caches that no open page uses. Each page holds a lock named after one of its version's files. */
async function dropUnusedVersions(): Promise<void> {
  const { held = [] } = await navigator.locks.query();
  for (const name of await caches.keys()) {
    if (!name.startsWith(CACHE_PREFIX) || name === cacheName) continue;
    const cache = await caches.open(name);
    const used = await Promise.all(held.map((lock) => cache.match(lock.name!)));
    if (!used.some(Boolean)) await caches.delete(name);
  }
}

async function answerAppFile(request: Request, path: string): Promise<Response> {
  const cache = await caches.open(cacheName);
  // A page that still runs the previous version asks for files that only that version's cache has.
  return (await cache.match(path)) ?? (await caches.match(path)) ?? fetch(request);
}

self.addEventListener('install', (event) => event.waitUntil(keepFiles()));

self.addEventListener('activate', (event) => {
  event.waitUntil(Promise.all([self.clients.claim(), dropUnusedVersions()]));
});

self.addEventListener('message', (event) => {
  if (event.data === 'claim') event.waitUntil(self.clients.claim());
  if (event.data === 'skipWaiting') event.waitUntil(self.skipWaiting());
});

self.addEventListener('notificationclick', (event) =>
  event.waitUntil(openNotification(event.notification, self.clients)),
);

self.addEventListener('notificationclose', (event) => event.waitUntil(tellOfClosed(event.notification, self.clients)));

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (origin !== self.location.origin || request.method !== 'GET') return;

  if (pathname.startsWith(STORED_FILES)) event.respondWith(answerStoredFile(request).catch(() => askPages(request)));
  else if (pathname.startsWith('/api/') && request.destination === 'image') event.respondWith(answerPicture(request));
  else if (pathname.startsWith('/api/') || !files.length) return;
  else if (request.mode === 'navigate' && !files.includes(pathname)) event.respondWith(answerAppFile(request, '/'));
  else event.respondWith(answerAppFile(request, pathname));
});
