import { device } from '../platform/device';
import { fileUri, getAttachmentsRoot, joinPath, withoutExtension } from './attachmentFiles';

/** Marks files that are still being written. Longer than any extension, so no finished file can end with it. */
const UNFINISHED = '.unfinished';

/** Emptying the cache replaces this object as a whole, so that downloads begun earlier can tell they are outdated. */
const newMemory = () => ({
  names: new Map<string, string>(),
  /** In bytes, by file name. Remembered, since asking for every file's size after each download would be slow. */
  sizes: new Map<string, number>(),
  building: null as Promise<void> | null,
  downloads: new Map<string, Promise<string | null>>(),
});

/** Keys can come from other people and become file names, so none may lead to another folder. */
const isKey = (key: string) => !!key && !/[/\\]/.test(key) && key !== '.' && key !== '..';

/** Writes a file to `path`. Resolves to whether it is complete. */
export type WriteFile = (path: string) => Promise<boolean>;

/** A folder of files that can be fetched again. Files are found by key. Above the budget, the oldest are deleted. */
export class FileCache {
  #memory = newMemory();
  #isEvicting = false;
  #writes = 0;

  constructor(
    private readonly folder: readonly string[],
    private readonly budgetBytes: number,
  ) {}

  #pathOf = (...names: string[]) => joinPath(getAttachmentsRoot(), ...this.folder, ...names);

  /** The file's "file://" URI, or null. */
  async find(key: string): Promise<string | null> {
    if (!isKey(key)) return null;
    const { names } = await this.#index();
    const name = names.get(key);
    if (!name) return null;
    const path = this.#pathOf(name);
    const { fsExists } = device().utils;
    const isThere = await fsExists(path).catch(() => null);
    // If the device cannot tell just now, the file may be found later, even without a connection.
    if (isThere === false) names.delete(key);
    return isThere ? fileUri(path) : null;
  }

  /** Concurrent calls for the same key share one download. Null when that fails. */
  async findOrFetch(key: string, extension: string, write: WriteFile): Promise<string | null> {
    const known = await this.find(key);
    if (known || !isKey(key)) return known;
    const { downloads } = this.#memory;
    const running = downloads.get(key) ?? this.#add(key, extension, write).finally(() => downloads.delete(key));
    downloads.set(key, running);
    return running;
  }

  async forget(key: string): Promise<void> {
    if (!isKey(key)) return;
    const { names } = await this.#index();
    const name = names.get(key);
    names.delete(key);
    if (name) await device().utils.fsDeleteFile(this.#pathOf(name));
  }

  async clear(): Promise<void> {
    this.#memory = newMemory();
    const { fsMkdirp, fsListDir, fsDeleteFile } = device().utils;
    await fsMkdirp(this.#pathOf());
    for (const name of await fsListDir(this.#pathOf())) await fsDeleteFile(this.#pathOf(name));
  }

  async #index(): Promise<ReturnType<typeof newMemory>> {
    const memory = this.#memory;
    memory.building ??= this.#readFolder(memory.names).catch((error) => {
      // Nothing is lost: files that are not found are fetched again.
      console.warn('[attachments] cache folder not read', error);
    });
    await memory.building;
    return memory;
  }

  async #readFolder(names: Map<string, string>): Promise<void> {
    const { fsMkdirp, fsListDir, fsDeleteFile } = device().utils;
    await fsMkdirp(this.#pathOf());
    for (const name of await fsListDir(this.#pathOf())) {
      if (name.endsWith(UNFINISHED)) void fsDeleteFile(this.#pathOf(name));
      else names.set(withoutExtension(name), name);
    }
  }

  async #add(key: string, extension: string, write: WriteFile): Promise<string | null> {
    const memory = this.#memory;
    const { fsMkdirp, fsMoveFile, fsDeleteFile } = device().utils;
    const name = `${key}.${extension}`;
    const path = this.#pathOf(name);
    const unfinished = `${path}.${++this.#writes}${UNFINISHED}`;
    try {
      await fsMkdirp(this.#pathOf());
      const isWhole = (await write(unfinished)) && memory === this.#memory && (await fsMoveFile(unfinished, path));
      if (!isWhole) {
        await fsDeleteFile(unfinished);
        return null;
      }
    } catch (error) {
      console.warn('[attachments] file not cached', error);
      return null;
    }
    memory.names.set(key, name);
    memory.sizes.delete(name);
    void this.#evictIfOverBudget(name);
    return fileUri(path);
  }

  async #totalBytes(): Promise<number> {
    const { names, sizes } = this.#memory;
    let total = 0;
    for (const name of names.values()) {
      if (!sizes.has(name)) sizes.set(name, (await device().utils.fsFileSize(this.#pathOf(name))) ?? 0);
      total += sizes.get(name)!;
    }
    return total;
  }

  /** Deletes files, oldest entry first, until the rest fits the budget. Spares the file that was just stored. */
  async #evictIfOverBudget(spared: string): Promise<void> {
    if (this.#isEvicting) return;
    this.#isEvicting = true;
    const { names, sizes, downloads } = this.#memory;
    try {
      let excess = (await this.#totalBytes()) - this.budgetBytes;
      for (const [key, name] of names) {
        if (excess <= 0) break;
        if (name === spared || downloads.has(key)) continue;
        names.delete(key);
        await device().utils.fsDeleteFile(this.#pathOf(name));
        excess -= sizes.get(name) ?? 0;
      }
    } catch (error) {
      console.warn('[attachments] cache not cleaned', error);
    } finally {
      this.#isEvicting = false;
    }
  }
}
