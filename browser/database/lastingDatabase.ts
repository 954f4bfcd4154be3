const VERSION = 2;
/** Holds one record, whose key is the last write: when its page opened the database, which page that was, and a count. */
const OWNER = 'owner';
const SEAT = 'seat';
const NOBODY: IDBValidKey = [];
/** What fails is tried again after each of these: on some phones the first connections after a long sleep fail as well. */
const PAUSES_MS = [0, 200, 1000];
/** Browsers also leave requests without any answer, for good. Each further silence is waited for twice as long. */
const PATIENCE_MS = 4000;
/** When a page that has the database takes its seat, unless a change does so before. */
const SEAT_AFTER_MS = 60_000;

export const answer = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const stored = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onerror = ({ target }) => reject((target as IDBRequest).error);
    transaction.onabort = () => reject(transaction.error ?? new Error('The change was broken off'));
  });

/** The browser has taken a request and says nothing more. */
export class StorageSilence extends Error {}

const silence = (ms: number) =>
  new Promise<never>((_resolve, reject) => {
    setTimeout(() => reject(new StorageSilence('No answer')), ms);
  });

export const isFull = (error: unknown) => (error as Error).name === 'QuotaExceededError';

let leaving: Promise<never> | undefined;
/** Never resolves: nothing may follow any more from what this page knows. */
function startAnew(): Promise<never> {
  if (!leaving) location.reload();
  leaving ??= new Promise(() => {});
  return leaving;
}

/**
 * An IndexedDB database for as long as the page lives. Browsers close the connections of pages in the background, which
 * shows in an event, a call that throws, a request that fails or gets no answer: it is done again on a new connection.
 *
 * The page that opened it last is the only one that can write. A browser may hold a page up at any point, also amid a
 * transaction, and let it go on when another one has long taken over, so a lock alone protects nothing. There is one seat
 * (a fencing token), which each write takes from the last one that its page knows of. Whatever comes late, from an older
 * page or from a connection that was given up, finds it taken and fails.
 */
export class LastingDatabase {
  /** Later pages have greater names. */
  private readonly page = `${Date.now()} ${crypto.randomUUID()}`;
  private writes = 0;
  /** Who has the seat as far as this page knows, once it has looked. */
  private seat: IDBValidKey | null = null;
  private isOutdated = false;
  /** The last to have opened. It stays while another one opens in its place: what a closing page sends off still goes there. */
  private connection: Promise<IDBDatabase> | null = null;
  private newest: Promise<IDBDatabase> | null = null;

  constructor(
    private readonly name: string,
    private readonly storeNames: string[],
  ) {}

  read<Result>(storeName: string, work: (store: IDBObjectStore) => Promise<Result>): Promise<Result> {
    return this.lasting((connection) => work(connection.transaction(storeName).objectStore(storeName)));
  }

  /**
   * Resolves when the change is on disk: a power cut takes nothing that was reported as stored. Unless the connection is
   * lost, it is on its way when the running task ends. `work` is called for each try, and hears whether an older page has
   * written there after this one had read.
   */
  write(storeName: string, work: (store: IDBObjectStore, isOutdated: boolean) => void): Promise<void> {
    return this.lasting((connection) => this.change(connection, storeName, work));
  }

  private async change(
    connection: IDBDatabase,
    storeName: string,
    work: (store: IDBObjectStore, isOutdated: boolean) => void,
  ): Promise<void> {
    const seat = [this.page, ++this.writes];
    const transaction = connection.transaction([OWNER, storeName], 'readwrite', { durability: 'strict' });
    try {
      const owner = transaction.objectStore(OWNER);
      owner.delete(this.seat!);
      owner.delete(IDBKeyRange.bound([this.page], seat));
      owner.put({ [SEAT]: 1 }, seat);
      work(transaction.objectStore(storeName), this.isOutdated);
      // Without this a transaction does not outlive the closing of its page.
      transaction.commit();
    } catch (error) {
      // Left alone it would store what came before the failure.
      transaction.abort();
      throw error;
    }
    await stored(transaction);
    this.seat = seat;
    this.isOutdated = false;
  }

  /** Fails with what fails again and again. Who is silent may only be slow, and is waited for. */
  private async lasting<Result>(use: (connection: IDBDatabase) => Promise<Result>): Promise<Result> {
    const tries: Promise<Result>[] = [];
    let [failures, isOver] = [0, false];
    let connection = this.connection ?? this.newest ?? this.connect();
    try {
      for (;;) {
        // What had no turn before another try was through would only hold up what comes after it.
        const latest = connection.then((opened) => (isOver ? new Promise<never>(() => {}) : use(opened)));
        tries.push(latest);
        try {
          return await Promise.race([latest, Promise.any(tries), silence(PATIENCE_MS * 2 ** (tries.length - 1))]);
        } catch (error) {
          // No other connection has more room, and a browser that needs some spares what is open.
          if (isFull(error)) throw error;
          if (!(error instanceof StorageSilence)) {
            this.leave(connection);
            const pause = PAUSES_MS[failures++];
            if (pause === undefined) throw error;
            await new Promise((resolve) => setTimeout(resolve, pause));
          }
          console.warn(`${this.name} is opened again`, error);
          connection = this.newest && this.newest !== connection ? this.newest : this.connect();
        }
      }
    } finally {
      isOver = true;
    }
  }

  private connect(): Promise<IDBDatabase> {
    const connection = this.open();
    this.newest = connection;
    connection.then(
      () => {
        const before = this.connection;
        this.connection = connection;
        if (before) this.leave(before);
      },
      () => this.leave(connection),
    );
    return connection;
  }

  private leave(connection: Promise<IDBDatabase>): void {
    if (this.connection === connection) this.connection = null;
    if (this.newest === connection) this.newest = null;
    connection.then(
      (opened) => opened.close(),
      () => {},
    );
  }

  private async open(): Promise<IDBDatabase> {
    const opening = indexedDB.open(this.name, VERSION);
    opening.onupgradeneeded = ({ oldVersion }) => {
      if (!oldVersion) for (const name of this.storeNames) opening.result.createObjectStore(name);
      opening.result.createObjectStore(OWNER).createIndex(SEAT, SEAT, { unique: true });
    };
    const connection = await answer(opening);
    // A new connection tells at once whether the data is still there. Where it fails, whoever needs it tries again.
    connection.onclose = () => {
      this.read(OWNER, (owner) => answer(owner.count())).catch((error) =>
        console.warn(`${this.name} stays closed`, error),
      );
    };
    const [seat = NOBODY] = await answer(connection.transaction(OWNER).objectStore(OWNER).getAllKeys());
    if (!this.seat) {
      this.seat = seat;
      // On a slow disk a write holds up all that follows, and a start still has to read. Where there is no room, the first
      // write that finds some takes the seat.
      setTimeout(() => {
        if (!this.writes) this.change(connection, OWNER, () => {}).catch(() => {});
      }, SEAT_AFTER_MS);
    } else if (!this.isOurs(seat) && indexedDB.cmp(seat, this.seat)) {
      // Another page has come, or the user has cleared the site's data: what this page still holds must not come back.
      if (seat === NOBODY || this.isOurs(this.seat) || indexedDB.cmp(seat, [this.page]) > 0) return startAnew();
      this.seat = seat;
      this.isOutdated = true;
    }
    return connection;
  }

  private isOurs(seat: IDBValidKey): boolean {
    return (seat as string[])[0] === this.page;
  }
}
