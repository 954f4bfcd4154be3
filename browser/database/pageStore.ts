import { PagedFile } from './pagedFile';

const DATABASE = 'tolvo-database';
const PAGES = 'pages';
const RETRY_MS = 2000;

const answer = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

type ChangedPages = Map<PagedFile, Set<number>>;

/** Files in memory whose changed pages are copied to IndexedDB: everything changed in one task arrives there, or nothing. */
export class PageStore {
  private readonly files = new Map<string, PagedFile>();
  private changed: ChangedPages = new Map();
  private storing: ChangedPages = new Map();
  private scheduled = false;
  private refused = false;
  private closed = false;
  private readonly nextTask = new MessageChannel();
  private waiting: Array<() => void> = [];

  /** `onRefusal` hears when the browser stops storing, and null when it stores again. */
  private constructor(
    private readonly database: IDBDatabase,
    private readonly onRefusal: (reason: unknown) => void,
  ) {
    this.nextTask.port1.onmessage = () => {
      this.scheduled = false;
      // One after the other: a later one must never stand there without an earlier one that failed.
      if (!this.storing.size) this.storeChanges();
    };
    // The last moments in which a transaction can still be sent off. A page that closes is hidden after its pagehide, at
    // which the app saves what is being written.
    addEventListener('pagehide', () => this.storeChanges());
    document.addEventListener('visibilitychange', () => this.storeChanges());
  }

  /** Reads every stored file, so that opening one later takes no waiting. */
  static async open(onRefusal: (reason: unknown) => void): Promise<PageStore> {
    const opening = indexedDB.open(DATABASE, 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(PAGES);
    const database = await answer(opening);
    const stored = database.transaction(PAGES).objectStore(PAGES);
    const [keys, pages] = await Promise.all([answer(stored.getAllKeys()), answer(stored.getAll())]);

    const contents = new Map<string, Uint8Array[]>();
    (keys as Array<[string, number]>).forEach(([name, page], index) => {
      if (!contents.has(name)) contents.set(name, []);
      contents.get(name)![page] = pages[index];
    });
    const store = new PageStore(database, onRefusal);
    for (const [name, content] of contents) store.addFile(name, content);
    return store;
  }

  fileNamed(name: string): PagedFile {
    return this.files.get(name) ?? this.addFile(name);
  }

  /** Waits until everything is stored; what is written after that stays in memory, since the files belong to somebody else. */
  async close(): Promise<void> {
    while (this.changed.size || this.storing.size) await this.settled();
    this.closed = true;
  }

  /** Resolves once everything written so far is stored. */
  settled(): Promise<void> {
    if (!this.changed.size && !this.storing.size) return Promise.resolve();
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  private addFile(name: string, pages?: Uint8Array[]): PagedFile {
    const file = new PagedFile(name, (page) => this.noteChange(file, page), pages);
    this.files.set(name, file);
    return file;
  }

  private noteChange(file: PagedFile, page: number): void {
    if (this.closed) return;
    if (!this.changed.has(file)) this.changed.set(file, new Set());
    this.changed.get(file)!.add(page);
    this.schedule();
  }

  private schedule(): void {
    if (this.scheduled) return;
    this.scheduled = true;
    this.nextTask.port2.postMessage(null);
  }

  private storeChanges(): void {
    if (!this.changed.size) return;

    // Pages still on their way go along, so that this transaction is whole even if theirs fails.
    this.takeBack(this.storing);
    const batch = this.changed;
    this.storing = batch;
    this.changed = new Map();
    let transaction: IDBTransaction | null = null;
    let failure: unknown = null;
    try {
      // Strict: a power cut takes nothing that was reported as stored.
      transaction = this.database.transaction(PAGES, 'readwrite', { durability: 'strict' });
      transaction.oncomplete = () => this.stored(batch);
      transaction.onabort = () => this.refuse(batch, transaction?.error ?? failure);
      const stored = transaction.objectStore(PAGES);
      for (const [file, pages] of batch) {
        for (const page of pages) {
          const content = file.page(page);
          if (content) stored.put(content, [file.name, page]);
          else stored.delete([file.name, page]);
        }
      }
      // Without this a transaction does not outlive the closing of its page.
      transaction.commit();
    } catch (error) {
      failure = error;
      // Left alone it would store the pages that came before the failure.
      if (transaction) transaction.abort();
      else this.refuse(batch, error);
    }
  }

  private stored(batch: ChangedPages): void {
    if (this.refused) this.onRefusal(null);
    this.refused = false;
    if (this.storing === batch) this.storing = new Map();
    if (this.changed.size) this.schedule();
    else if (!this.storing.size) for (const resolve of this.waiting.splice(0)) resolve();
  }

  private refuse(batch: ChangedPages, reason: unknown): void {
    if (!this.refused) this.onRefusal(reason);
    this.refused = true;
    this.takeBack(batch);
    if (this.storing === batch) this.storing = new Map();
    setTimeout(() => this.schedule(), RETRY_MS);
  }

  private takeBack(batch: ChangedPages): void {
    for (const [file, pages] of batch) {
      this.changed.set(file, new Set([...(this.changed.get(file) ?? []), ...pages]));
    }
  }
}
