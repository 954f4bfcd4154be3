import {
  closeSync,
  fdatasyncSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';

/** A change of one row: it was put, or removed if there is no value. */
type Change = [table: string, scope: string, key: string, value?: unknown];

/** Node could not read a longer row back: strings have a maximum length, and a character can take three bytes. */
const MAX_ROW_LENGTH = 128 * 1024 * 1024;

function textOf(...change: Change): string {
  const text = JSON.stringify(change);
  if (text.length > MAX_ROW_LENGTH) throw new Error(`A row of "${change[0]}" is too long to be read again`);
  return text;
}

/** Rows keep the order in which their keys were first put. A stored value is never changed in place. */
export class Table<Value> implements Iterable<[string, Value]> {
  readonly rows = new Map<string, Value>();

  constructor(private readonly note: (key: string, value?: Value) => void) {}

  get(key: string): Value | undefined {
    return this.rows.get(key);
  }

  values(): IterableIterator<Value> {
    return this.rows.values();
  }

  [Symbol.iterator](): IterableIterator<[string, Value]> {
    return this.rows.entries();
  }

  /** Throws for a value that cannot be written, and leaves the table unchanged. */
  put(key: string, value: Value): Value {
    this.note(key, value);
    this.rows.set(key, value);
    return value;
  }

  remove(key: string): void {
    if (this.rows.delete(key)) this.note(key);
  }
}

/** A longer commit is split into several lines of the log, since each line is read as one string. */
const LINE_LENGTH = 1024 * 1024;
const READ_BYTES = 1024 * 1024;
const LINE_END = 10;
/** Ends a line of the log if its commit continues on the next line. */
const GOES_ON = ',';
/** In logs of older versions, zero bytes stand where a full disk had cut a line short. That line is skipped. */
const GAP = 0;
/** The log is compacted once this much was added to it. */
const REWRITE_AFTER_BYTES = 256 * 1024 * 1024;

function* linesOf(rows: Iterable<string>): Generator<string[]> {
  let line: string[] = [];
  let length = 0;
  for (const row of rows) {
    line.push(row);
    length += row.length;
    if (length < LINE_LENGTH) continue;
    yield line;
    line = [];
    length = 0;
  }
  if (line.length) yield line;
}

function writeLine(file: number, rows: string[], end = ''): number {
  const line = Buffer.from(`[${rows.join()}]${end}\n`);
  for (let written = 0; written < line.length; ) written += writeSync(file, line, written);
  return line.length;
}

/** The complete lines of a file of any length, each with the offset of the byte after it. */
function* readLines(path: string): Generator<{ line: string; end: number }> {
  const file = openSync(path, 'r');
  let begun: Buffer[] = [];
  const take = (bytes: Buffer) => {
    const gap = bytes.lastIndexOf(GAP);
    if (gap >= 0) begun = [];
    // Copied, as the buffer is used again for the next bytes.
    begun.push(Buffer.from(bytes.subarray(gap + 1)));
  };
  const space = Buffer.allocUnsafe(READ_BYTES);
  try {
    for (let at = 0; ; ) {
      const bytes = space.subarray(0, readSync(file, space));
      if (!bytes.length) return;
      let start = 0;
      for (let end: number; (end = bytes.indexOf(LINE_END, start)) >= 0; start = end + 1) {
        take(bytes.subarray(start, end));
        yield { line: Buffer.concat(begun).toString(), end: at + end + 1 };
        begun = [];
      }
      take(bytes.subarray(start));
      at += bytes.length;
    }
  } finally {
    closeSync(file);
  }
}

/**
 * Keeps all tables in memory and every change in one append-only log, commit by commit. An incomplete commit was never
 * acknowledged and is dropped at the next start, so a killed process loses nothing that a client was told is stored.
 */
export class Store {
  readonly #path: string;
  readonly #tables = new Map<string, Map<string, Table<any>>>();
  /** The next commit's changes, already as JSON: a value that cannot be written fails in `put`, not in every commit. */
  #changes: string[] = [];
  #followUps: Array<() => void> = [];
  #log: number;
  #inode: number;
  #size: number;
  #sizeWhenWritten = 0;
  /** Whether the last commit failed. Its changes are only in memory, and lost if the process ends. */
  isFull = false;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.#path = join(folder, 'service.jsonl');
    this.#log = openSync(this.#path, 'a', 0o600);
    this.#inode = fstatSync(this.#log).ino;
    this.#size = this.#read();
    ftruncateSync(this.#log, this.#size);
    this.#shrink();
  }

  /** `scope` divides a table, so that one user's rows can be read without going through everybody's. */
  table<Value>(name: string, scope = ''): Table<Value> {
    let scopes = this.#tables.get(name);
    if (!scopes) this.#tables.set(name, (scopes = new Map()));
    let table = scopes.get(scope);
    if (!table) {
      table = new Table((key, value) =>
        this.#changes.push(value === undefined ? textOf(name, scope, key) : textOf(name, scope, key, value)),
      );
      scopes.set(scope, table);
    }
    return table;
  }

  dropScope(name: string, scope: string): void {
    const table = this.table(name, scope);
    for (const key of [...table.rows.keys()]) table.remove(key);
  }

  /** Runs once the changes made so far are stored: others must not be told of something that can still be lost. */
  afterCommit(run: () => void): void {
    this.#followUps.push(run);
  }

  /** Throws when another process has written to the log. Two services on one folder would destroy each other's data. */
  assertOwnFolder(): void {
    const { ino, size } = statSync(this.#path);
    if (ino !== this.#inode || size !== this.#size) throw new Error('Another process has taken over the data folder');
  }

  /** Returns when everything changed so far is on the disk. */
  commit(): void {
    if (this.#changes.length) {
      this.assertOwnFolder();
      this.#append(this.#changes);
      this.#changes = [];
      if (this.#size - this.#sizeWhenWritten > REWRITE_AFTER_BYTES) this.#shrink();
    }
    const followUps = this.#followUps;
    this.#followUps = [];
    for (const run of followUps) run();
  }

  close(): void {
    this.commit();
    closeSync(this.#log);
  }

  #shrink(): void {
    try {
      this.#rewrite();
    } catch (error) {
      console.warn('[service] the log could not be written anew and keeps growing', error);
      this.#sizeWhenWritten = this.#size;
    }
  }

  #append(changes: string[]): void {
    try {
      const lines = [...linesOf(changes)];
      const last = lines.pop()!;
      let length = 0;
      for (const line of lines) length += writeLine(this.#log, line, GOES_ON);
      length += writeLine(this.#log, last);
      fdatasyncSync(this.#log);
      this.#size += length;
      this.isFull = false;
    } catch (error) {
      this.isFull = true;
      // Half a commit would make the next one unreadable. The changes stay in memory and go with the next commit.
      ftruncateSync(this.#log, this.#size);
      throw error;
    }
  }

  /** Loads the tables from the log. Returns the length in bytes of its complete commits. */
  #read(): number {
    let size = 0;
    let changes: Change[] = [];
    for (const { line, end } of readLines(this.#path)) {
      const goesOn = line.endsWith(GOES_ON);
      changes = changes.concat(JSON.parse(goesOn ? line.slice(0, -1) : line));
      if (goesOn) continue;
      for (const [name, scope, key, value] of changes) {
        const { rows } = this.table(name, scope);
        if (value === undefined) rows.delete(key);
        else rows.set(key, value);
      }
      changes = [];
      size = end;
    }
    return size;
  }

  *#rows(): Generator<string> {
    for (const [name, scopes] of this.#tables)
      for (const [scope, table] of scopes) for (const [key, value] of table) yield textOf(name, scope, key, value);
  }

  /** Compacts the log: a new one with only the current rows replaces it atomically. */
  #rewrite(): void {
    const draftPath = `${this.#path}.new`;
    rmSync(draftPath, { force: true });
    // Opened for appending, so that after a failed commit is cut off, the next line begins at the file's new end.
    const draft = openSync(draftPath, 'a', 0o600);
    let size = 0;
    try {
      for (const line of linesOf(this.#rows())) size += writeLine(draft, line);
      fsyncSync(draft);
      renameSync(draftPath, this.#path);
    } catch (error) {
      closeSync(draft);
      rmSync(draftPath, { force: true });
      throw error;
    }
    closeSync(this.#log);
    this.#log = draft;
    this.#inode = fstatSync(draft).ino;
    this.#size = this.#sizeWhenWritten = size;
  }
}
