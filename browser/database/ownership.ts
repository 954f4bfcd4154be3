// Two pages that write one file would destroy it, so the page that holds this lock is the only one to open it.
const LOCK = 'tolvo-database';

let requests: BroadcastChannel | null = null;
/** Opened at its first use: a browser that refuses site data throws here. */
const requestChannel = () => (requests ??= new BroadcastChannel('tolvo-take-over'));

let release = () => {};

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

/** Asks the page that has the database for it and waits until it has let go. */
export async function takeDatabaseOver(): Promise<void> {
  const mine = hold({});
  requestChannel().postMessage(null);
  await mine;
}

/** `letGo` has to finish whatever is still being written. */
export function onTakeOverRequest(letGo: () => Promise<void>): void {
  requestChannel().addEventListener(
    'message',
    () => {
      void letGo().then(() => {
        release();
        // Started anew, this page finds the lock taken and says so.
        location.reload();
      });
    },
    { once: true },
  );
}
