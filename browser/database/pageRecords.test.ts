import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PAGE_SIZE, PagedFile } from './pagedFile';
import { PageRecords } from './pageRecords';

type PageKey = [string, number];
const NAME = '/days.sqlite';

/** Stands in for an object store. To abort a transaction, a test drops the copy that it wrote to. */
class Records {
  constructor(readonly entries = new Map<string, { key: IDBValidKey; record: any }>()) {}

  put(record: any, key: IDBValidKey): void {
    this.entries.set(String(key), { key, record: structuredClone(record) });
  }

  delete(key: IDBValidKey | { from: PageKey; to: PageKey }): void {
    if (!(key as any).from) this.entries.delete(String(key));
    else
      for (let [name, page] = (key as any).from as PageKey; page <= (key as any).to[1]; page++)
        this.entries.delete(String([name, page]));
  }

  /** Reads all records as a start does. IndexedDB sorts arrays after all other keys. */
  open(): { records: PageRecords; file: PagedFile; changed: Set<number> } {
    const isPage = ({ key }: { key: IDBValidKey }) => Number(Array.isArray(key));
    const all = [...this.entries.values()].sort((a, b) => isPage(a) - isPage(b));
    const records = new PageRecords();
    const files = records.read(
      all.map(({ key }) => key),
      all.map(({ record }) => record),
    );
    const changed = new Set<number>();
    return { records, changed, file: new PagedFile(NAME, (page) => changed.add(page), files.get(NAME)) };
  }
}

beforeEach(() => void vi.stubGlobal('IDBKeyRange', { bound: (from: PageKey, to: PageKey) => ({ from, to }) }));
afterEach(() => void vi.unstubAllGlobals());

const bytesOf = (file: PagedFile) => {
  const bytes = new Uint8Array(file.size);
  file.read(bytes, 0);
  return Buffer.from(bytes);
};

test('a file of single pages, as earlier versions stored it, stays whole through changes, failures and starts', () => {
  let seed = 7;
  const below = (end: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % end;
  };
  let stored = new Records();
  for (let page = 0; page < 300; page++) stored.put(new Uint8Array(PAGE_SIZE).fill(page), [NAME, page]);
  let { records, file, changed } = stored.open();

  for (let round = 0; round < 600; round++) {
    if (below(40) === 0) file.truncate(below(file.size / PAGE_SIZE + 1) * PAGE_SIZE);
    for (let writes = below(12); writes; writes--)
      file.write(new Uint8Array(PAGE_SIZE).fill(below(256)), below(file.size / PAGE_SIZE + 3) * PAGE_SIZE);
    const next = new Records(new Map(stored.entries));
    const pages = [...changed].map((page) => ({ file, page }));
    records.write(next as never, new Map([[NAME, file]]), pages);
    // Changes of an aborted transaction are sent again with the next one.
    if (below(5) === 0) continue;

    stored = next;
    changed.clear();
    const found = stored.open();
    expect(bytesOf(found.file).equals(bytesOf(file))).toBe(true);
    if (below(10) === 0) ({ records, file, changed } = found);
  }
  expect(stored.entries.size).toBeLessThan(file.size / PAGE_SIZE / 2);
});

test('a small change stores single pages, a large one blocks', () => {
  const stored = new Records();
  const { records, file, changed } = stored.open();
  const store = () => {
    const before = new Set([...stored.entries.values()]);
    records.write(
      stored as never,
      new Map([[NAME, file]]),
      [...changed].map((page) => ({ file, page })),
    );
    changed.clear();
    return [...stored.entries.values()].filter((entry) => !before.has(entry)).map(({ key }) => key);
  };
  file.write(new Uint8Array(320 * PAGE_SIZE).fill(1), 0);
  const blocks = store();
  expect(blocks).toHaveLength(10);
  // Older app versions, which know no blocks, would take a record whose key is an array for a single page.
  expect(blocks.some(Array.isArray)).toBe(false);

  for (const page of [3, 40, 319]) file.write(new Uint8Array([2]), page * PAGE_SIZE);
  expect(store()).toEqual([3, 40, 319].map((page) => [NAME, page]));
});
