// Two pages that write one file would destroy it, so the page that holds this lock is the only one to open it.
const LOCK = 'tolvo-database';
/** How long another page may take to store its changes and give up the database, before the user is told of a delay. */
const SILENCE_MS = 5000;

let requests: BroadcastChannel | null = null;
/** Created at its first use, since the constructor throws in a browser that refuses site data. */
const requestChannel = () => (requests ??= new BroadcastChannel('tolvo-take-over'));

let release = () => {};
// A page in the back/forward cache would otherwise keep the lock from all later pages.
addEventListener('pagehide', (event) => {
  if ((event as PageTransitionEvent).persisted) release();
});

/** Requests the lock, resolves to whether it was granted, and holds it until it is released or the page closes. */
function hold(options: LockOptions): Promise<boolean> {
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(LOCK, options, (lock) => {
        resolve(Boolean(lock));
        if (!lock) return;
        return new Promise<void>((done) => {
          release = done;
        });
      })
      .catch(reject);
  });
}

/** Resolves to false when another page has the database. */
export const claimDatabase = () => hold({ ifAvailable: true });

/** Asks the page that has the database to give it up, and waits for that. `onSilence` is called when it takes long. */
export async function takeDatabaseOver(onSilence: () => void): Promise<void> {
  const silence = setTimeout(onSilence, SILENCE_MS);
  const mine = hold({});
  requestChannel().postMessage(null);
  await mine;
  clearTimeout(silence);
}

/** Reloads this page when another one asks for the database, after `letGo` has finished all pending writes. */
export function onTakeOverRequest(letGo: () => Promise<void>): void {
  requestChannel().addEventListener(
    'message',
    () => {
      // Keeps the lock until this page has gone. While two pages have the database open, Chromium can lose the newer
      // page's last change on a slow disk. After the reload, this page finds the lock taken and tells the user.
      void letGo().then(() => location.reload());
    },
    { once: true },
  );
}
