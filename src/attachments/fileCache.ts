import { device } from '../platform/device';
import { fileUri, getAttachmentsRoot, joinPath, withoutExtension } from './attachmentFiles';

/** No file of the cache can have it for an extension, which is shorter. */
const UNFINISHED = '.unfinished';

/** Everything that is forgotten when the cache is emptied; what was begun before then finds another one in its place. */
const newMemory = () => ({
  names: new Map<string, string>(),
  /** By file name: asking for all of them after each download would make a hundred downloads ten thousand questions. */
  sizes: new Map<string, number>(),
  building: null as Promise<void> | null,
  downloads: new Map<string, Promise<string | null>>(),
});

/** Keys come from other people and become names of files. */
const isKey = (key: string) => !!key && !/[/\\]/.test(key) && key !== '.' && key !== '..';

/** Writes the file and tells whether it is whole. */
export type WriteFile = (path: string) => Promise<boolean>;

/** A folder of files that can be fetched again, found by their keys and kept within a budget of bytes. */
export class FileCache {
  #memory = newMemory();
  #isEvicting = false;
  #writes = 0;

  constructor(
    private readonly folder: readonly string[],
    private readonly budgetBytes: number,
  ) {}

  #pathOf = (...names: string[]) => joinPath(getAttachmentsRoot(), ...this.folder, ...names);

  /** The file's "file://" text, or null. */
  async find(key: string): Promise<string | null> {
    if (!isKey(key)) return null;
    const { names } = await this.#index();
    const name = names.get(key);
    if (!name) return null;
    const path = this.#pathOf(name);
    if (await device().utils.fsExists(path)) return fileUri(path);
    names.delete(key);
    return null;
  }

  /** Who asks while the file is on its way gets the same one. Null when it cannot be had. */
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
      // What is not found is fetched again.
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

  /** Deletes what was found or stored first until the rest fits, but not the file that was just asked for. */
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
