export const PAGE_SIZE = 4096;

/** A file in memory, split into pages, that reports which of them change. A page never written reads as zeros. */
export class PagedFile {
  private pages: Array<Uint8Array | undefined>;
  size: number;

  constructor(
    readonly name: string,
    private readonly onPageChange: (page: number) => void = () => undefined,
    pages: Array<Uint8Array | undefined> = [],
  ) {
    this.pages = pages;
    this.size = pages.length * PAGE_SIZE;
  }

  page(index: number): Uint8Array | undefined {
    return this.pages[index];
  }

  /** Copies `count` pages from `first` on, or as many as there are. */
  copy(first: number, count: number): Uint8Array {
    const content = new Uint8Array(Math.max(0, Math.min(count, this.pages.length - first)) * PAGE_SIZE);
    this.read(content, first * PAGE_SIZE);
    return content;
  }

  /** Fills `into` and returns how many of its bytes lie within the file; the rest becomes zeros. */
  read(into: Uint8Array, offset: number): number {
    for (let done = 0; done < into.length; ) {
      const at = offset + done;
      const start = at % PAGE_SIZE;
      const length = Math.min(PAGE_SIZE - start, into.length - done);
      const page = this.pages[Math.floor(at / PAGE_SIZE)];
      if (page) into.set(page.subarray(start, start + length), done);
      else into.fill(0, done, done + length);
      done += length;
    }
    return Math.max(0, Math.min(into.length, this.size - offset));
  }

  write(from: Uint8Array, offset: number): void {
    for (let done = 0; done < from.length; ) {
      const at = offset + done;
      const start = at % PAGE_SIZE;
      const length = Math.min(PAGE_SIZE - start, from.length - done);
      const index = Math.floor(at / PAGE_SIZE);
      this.pages[index] ??= new Uint8Array(PAGE_SIZE);
      this.pages[index].set(from.subarray(done, done + length), start);
      this.onPageChange(index);
      done += length;
    }
    this.size = Math.max(this.size, offset + from.length);
  }

  truncate(size: number): void {
    if (size >= this.size) return;

    const kept = Math.ceil(size / PAGE_SIZE);
    for (let index = kept; index < this.pages.length; index++) this.onPageChange(index);
    this.pages.length = kept;
    // Clears the end of the last page: if a later write skips these bytes, they must read as zeros.
    if (size % PAGE_SIZE) this.pages[kept - 1]?.fill(0, size % PAGE_SIZE);
    this.size = size;
  }
}
