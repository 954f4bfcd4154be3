// Two pages that write one file would destroy it, so the page that holds this lock is the only one to open it.
const LOCK = 'tolvo-database';
/** How long another page may take to store what it has. Whoever has not answered then is suspended, or cannot store. */
const SILENCE_MS = 5000;

let requests: BroadcastChannel | null = null;
/** Opened at its first use: a browser that refuses site data throws here. */
const requestChannel = () => (requests ??= new BroadcastChannel('tolvo-take-over'));

let release = () => {};
// A page in the back/forward cache would hold the lock against all that come after it.
addEventListener('pagehide', (event) => {
  if ((event as PageTransitionEvent).persisted) release();
});

/** Resolves once it is known whether the lock was granted, and holds it until it is released or the page goes. */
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

/** False when another page has the database. */
export const claimDatabase = () => hold({ ifAvailable: true });

/** Asks the page that has the database for it and waits until it has let go. `onSilence` hears when that takes long. */
export async function takeDatabaseOver(onSilence: () => void): Promise<void> {
  const silence = setTimeout(onSilence, SILENCE_MS);
  const mine = hold({});
  requestChannel().postMessage(null);
  await mine;
  clearTimeout(silence);
}

/** `letGo` has to finish whatever is still being written. */
export function onTakeOverRequest(letGo: () => Promise<void>): void {
  requestChannel().addEventListener(
    'message',
    () => {
      // The lock is held until this page has gone. Chromium can drop the last change of a page on a slow disk if it opened
      // the database while another one still had it open. Started anew, this page finds the lock taken and says so.
      void letGo().then(() => location.reload());
    },
    { once: true },
  );
}
