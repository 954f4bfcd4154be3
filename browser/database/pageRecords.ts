import { PAGE_SIZE, type PagedFile } from './pagedFile';

/** How many database pages a record (a block) holds. Browsers read blocks four times as fast as single pages. */
const BLOCK_PAGES = 32;
/** This many changed pages of a block may have records of their own. With one more, the whole block is rewritten. */
const MAX_LOOSE = 8;

interface StoredBlock {
  name: string;
  first: number;
  content: Uint8Array;
}

interface Block {
  name: string;
  first: number;
  /** The pages of this block that have changed since it was stored, and have records of their own. */
  loose: Set<number>;
}

const isScattered = ({ loose }: Block) => loose.size > MAX_LOOSE;

/**
 * The key of a block. Deliberately not an array, unlike the key of a single page: older app versions can read only
 * single pages, and this makes them fail at the start instead of opening the file without its blocks.
 */
const keyOf = ({ name, first }: Block) => new TextEncoder().encode(`${name} ${first}`);

/**
 * Stores files as blocks of pages. A page that changes later gets a record of its own, so that a small change stays
 * small. Earlier versions of the app stored all pages that way.
 */
export class PageRecords {
  private readonly blocks = new Map<string, Block>();

  /** Puts the pages of each file together from all stored records. */
  read(keys: IDBValidKey[], records: Array<Uint8Array | StoredBlock>): Map<string, Uint8Array[]> {
    const files = new Map<string, Uint8Array[]>();
    const place = (name: string, first: number, content: Uint8Array) => {
      if (!files.has(name)) files.set(name, []);
      for (let at = 0; at < content.length; at += PAGE_SIZE)
        files.get(name)![first + at / PAGE_SIZE] = content.subarray(at, at + PAGE_SIZE);
    };
    // IndexedDB returns blocks before single pages, so each single page overwrites its older copy in the block.
    records.forEach((record, index) => {
      if (!(record instanceof Uint8Array)) return place(record.name, record.first, record.content);
      const [name, page] = keys[index] as [string, number];
      place(name, page, record);
      this.blockOf(name, page).loose.add(page);
    });
    return files;
  }

  write(
    stored: IDBObjectStore,
    files: Map<string, PagedFile>,
    changed: Iterable<{ file: PagedFile; page: number }>,
  ): void {
    // Single pages of earlier versions are moved to blocks gradually: one block per write, to keep writes short.
    const renewed = new Set([...this.blocks.values()].filter(isScattered).slice(0, 1));
    for (const { file, page } of changed) {
      const block = this.blockOf(file.name, page);
      block.loose.add(page);
      const content = file.page(page);
      if (!content || isScattered(block)) renewed.add(block);
      // Copied with `slice`, since the browser would store the whole buffer around a subarray.
      else stored.put(content.slice(), [file.name, page]);
    }
    for (const block of renewed) {
      const { name, first, loose } = block;
      const content = files.get(name)!.copy(first, BLOCK_PAGES);
      stored.delete(IDBKeyRange.bound([name, first], [name, first + BLOCK_PAGES - 1]));
      if (content.length) stored.put({ name, first, content }, keyOf(block));
      else stored.delete(keyOf(block));
      loose.clear();
    }
  }

  private blockOf(name: string, page: number): Block {
    const first = page - (page % BLOCK_PAGES);
    const key = `${name} ${first}`;
    const block = this.blocks.get(key) ?? { name, first, loose: new Set() };
    this.blocks.set(key, block);
    return block;
  }
}
