import { answer, LastingDatabase } from './lastingDatabase';
import { PagedFile } from './pagedFile';

const PAGES = 'pages';
const RETRY_MS = 2000;

type ChangedPages = Map<PagedFile, Set<number>>;

/** Files in memory whose changed pages are copied to IndexedDB: everything changed in one task arrives there, or nothing. */
export class PageStore {
  private readonly files = new Map<string, PagedFile>();
  private changed: ChangedPages = new Map();
  private storing: ChangedPages = new Map();
  private scheduled = false;
  private refused = false;
  private readonly nextTask = new MessageChannel();
  private waiting: Array<() => void> = [];

  /** `onRefusal` hears when the browser stops storing, and null when it stores again. */
  private constructor(
    private readonly database: LastingDatabase,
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
    const database = new LastingDatabase('tolvo-database', [PAGES]);
    const [keys, pages] = await database.read(PAGES, (stored) =>
      Promise.all([answer(stored.getAllKeys()), answer(stored.getAll())]),
    );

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

    let batch = this.takeChanges();
    const put = (stored: IDBObjectStore) => {
      // A second try finds newer content in these pages, which is whole only with all that has changed since.
      batch = this.takeChanges();
      for (const [file, pages] of batch) {
        for (const page of pages) {
          const content = file.page(page);
          if (content) stored.put(content, [file.name, page]);
          else stored.delete([file.name, page]);
        }
      }
    };
    this.database.write(PAGES, put).then(
      () => this.stored(batch),
      (error) => this.refuse(batch, error),
    );
  }

  /** Pages still on their way go along, so that this transaction is whole even if theirs fails. */
  private takeChanges(): ChangedPages {
    this.takeBack(this.storing);
    this.storing = this.changed;
    this.changed = new Map();
    return this.storing;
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
