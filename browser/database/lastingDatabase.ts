const VERSION = 2;
/** Holds one record, named after the page that may write. */
const OWNER = 'owner';
const SEAT = 'seat';
/** What fails is tried again after each of these: on some phones the first connections after a long sleep fail as well. */
const PAUSES_MS = [0, 200, 1000];

export const answer = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** Resolves when the change is on disk: a power cut takes nothing that was reported as stored. */
const change = (connection: IDBDatabase, storeNames: string[], work: (transaction: IDBTransaction) => void) =>
  new Promise<void>((resolve, reject) => {
    const transaction = connection.transaction(storeNames, 'readwrite', { durability: 'strict' });
    transaction.oncomplete = () => resolve();
    transaction.onerror = ({ target }) => reject((target as IDBRequest).error);
    transaction.onabort = () => reject(transaction.error ?? new Error('The change was broken off'));
    try {
      work(transaction);
      // Without this a transaction does not outlive the closing of its page.
      transaction.commit();
    } catch (error) {
      // Left alone it would store what came before the failure.
      transaction.abort();
      throw error;
    }
  });

/** Rejects at the latest when the browser closes the connection: what is under way then may never get an answer. */
const whileOpen = <Result>(connection: IDBDatabase, use: (connection: IDBDatabase) => Promise<Result>) =>
  new Promise<Result>((resolve, reject) => {
    const close = () => reject(new Error('The connection was closed'));
    connection.addEventListener('close', close);
    use(connection)
      .then(resolve, reject)
      .finally(() => connection.removeEventListener('close', close));
  });

/** Never resolves: nothing may follow any more from what this page knows. */
function startAnew(): Promise<never> {
  location.reload();
  return new Promise(() => {});
}

/**
 * An IndexedDB database for as long as the page lives. Browsers close the connections of pages in the background, which
 * shows in an event, a call that throws or a request that fails: whatever fails is done again on a new connection.
 *
 * The page that opened it last is the only one that can write. A browser may hold a page up at any point, also amid a
 * transaction, and let it go on when another one has long taken over, so a lock alone protects nothing.
 */
export class LastingDatabase {
  private readonly page = crypto.randomUUID();
  private isOwned = false;
  private connection: IDBDatabase | null = null;
  private connecting: Promise<IDBDatabase> | null = null;

  constructor(
    private readonly name: string,
    private readonly storeNames: string[],
  ) {}

  read<Result>(storeName: string, work: (store: IDBObjectStore) => Promise<Result>): Promise<Result> {
    return this.lasting((connection) => work(connection.transaction(storeName).objectStore(storeName)));
  }

  /** Unless the connection is lost, the change is on its way when the call returns. `work` is called for each try. */
  write(storeName: string, work: (store: IDBObjectStore) => void): Promise<void> {
    return this.lasting(async (connection) => {
      try {
        await change(connection, [OWNER, storeName], (transaction) => {
          this.takeSeat(transaction);
          work(transaction.objectStore(storeName));
        });
      } catch (error) {
        if ((error as Error).name !== 'ConstraintError') throw error;
        await startAnew();
      }
    });
  }

  /** Fails, and the transaction with it, while another page has the one seat. */
  private takeSeat(transaction: IDBTransaction): void {
    transaction.objectStore(OWNER).put({ [SEAT]: 1 }, this.page);
  }

  private async lasting<Result>(use: (connection: IDBDatabase) => Promise<Result>): Promise<Result> {
    for (const pause of PAUSES_MS) {
      try {
        return await this.tryOnce(use);
      } catch (error) {
        console.warn(`${this.name} is opened again`, error);
        await new Promise((resolve) => setTimeout(resolve, pause));
      }
    }
    return this.tryOnce(use);
  }

  private async tryOnce<Result>(use: (connection: IDBDatabase) => Promise<Result>): Promise<Result> {
    const connection = this.connection ?? (await this.connect());
    try {
      return await whileOpen(connection, use);
    } catch (error) {
      this.leave(connection);
      throw error;
    }
  }

  private leave(connection: IDBDatabase): void {
    if (this.connection === connection) this.connection = null;
    connection.close();
  }

  private connect(): Promise<IDBDatabase> {
    this.connecting ??= this.open().finally(() => {
      this.connecting = null;
    });
    return this.connecting;
  }

  private async open(): Promise<IDBDatabase> {
    const opening = indexedDB.open(this.name, VERSION);
    opening.onupgradeneeded = ({ oldVersion }) => {
      if (!oldVersion) for (const name of this.storeNames) opening.result.createObjectStore(name);
      opening.result.createObjectStore(OWNER).createIndex(SEAT, SEAT, { unique: true });
    };
    const connection = await answer(opening);
    if (!this.isOwned) {
      const claim = (transaction: IDBTransaction) => {
        transaction.objectStore(OWNER).clear();
        this.takeSeat(transaction);
      };
      await whileOpen(connection, () => change(connection, [OWNER], claim));
      this.isOwned = true;
    } else {
      const owner = connection.transaction(OWNER).objectStore(OWNER);
      const isOurs = await whileOpen(connection, () => answer(owner.getKey(this.page)));
      // Another page has come, or the user has cleared the site's data: what this page still holds must not come back.
      if (!isOurs) return startAnew();
    }
    // A new connection tells at once whether the data is still there. Where it fails, whoever needs it tries again.
    connection.onclose = () => {
      this.leave(connection);
      this.connect().catch((error) => console.warn(`${this.name} stays closed`, error));
    };
    this.connection = connection;
    return connection;
  }
}
