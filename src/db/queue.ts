import type { SqlConnection, SqlResult, SqlStatement, SqlValue } from '../platform/sqlite';
import { getDb } from './connection';

// One queue for the process. Its entries are operations of several statements, and run strictly one after another. A
// user's writes do not queue, but they wait while an entry is running: with one connection they would otherwise fall
// into the entry's transaction, and its rollback would undo them.

let tail: Promise<unknown> = Promise.resolve();
let entryOpen = false;
/** How many entries of the queue are running or waiting. */
let entries = 0;
/** True after a committed wipe: further writes belong to the user who has signed out, and are dropped. */
let discarding = false;
const held: Array<{ start: () => void; drop: () => void }> = [];
const running = new Set<Promise<unknown>>();

let readRest: () => void = () => {};

/** The store can start before all tasks are read. `read` reads the rest, and is called before any task changes. */
export function readBeforeWrites(read: () => void): void {
  readRest = read;
}

const changesTasks = (sql: string) => /\btasks\b/.test(sql);

const settled = (work: Promise<unknown>) =>
  work.then(
    () => undefined,
    () => undefined,
  );

async function releaseHeld(): Promise<void> {
  entryOpen = false;
  for (const write of held.splice(0)) {
    if (discarding) write.drop();
    else write.start();
  }
  while (running.size) await Promise.all([...running].map(settled));
}

function enqueue<T>(work: () => Promise<T>): Promise<T> {
  readRest();
  entries++;
  const entry = tail.then(async () => {
    while (running.size) await Promise.all([...running].map(settled));
    entryOpen = true;
    try {
      return await work();
    } finally {
      entries--;
      await releaseHeld();
    }
  });
  tail = settled(entry);
  return entry;
}

function submit<T>(write: () => Promise<T>): Promise<T | null> {
  if (discarding) return Promise.resolve(null);
  const start = () => {
    const run = write();
    running.add(run);
    void settled(run).then(() => running.delete(run));
    return run;
  };
  if (!entryOpen) return start();
  return new Promise<T | null>((resolve, reject) => {
    held.push({ start: () => start().then(resolve, reject), drop: () => resolve(null) });
  });
}

/**
 * Runs `write`, which has one or more statements. It starts at once or, while an entry of the queue is running, right
 * after that entry and in the order submitted. It uses `getDb()` and must submit its first statement before its first
 * await. Never await this inside an entry, which would be a deadlock: call the database directly there. Null means that
 * the write was dropped, since its data belonged to a user who has signed out.
 */
export function submitWriter<T>(write: () => Promise<T>): Promise<T | null> {
  readRest();
  return submit(write);
}

const NOTHING_WRITTEN: SqlResult = { rows: [], rowsAffected: 0 };

/** One statement of a user's change; see `submitWriter`. */
export async function submitWrite(sql: string, params?: SqlValue[]): Promise<SqlResult> {
  if (changesTasks(sql)) readRest();
  return (await submit(() => getDb().run(sql, params))) ?? NOTHING_WRITTEN;
}

/** Several statements of a user's change, sent as one batch. */
export async function submitBatch(statements: SqlStatement[]): Promise<void> {
  if (statements.some(([sql]) => changesTasks(sql))) readRest();
  await submit(() => getDb().runBatch(statements));
}

/** Resolves when no write waits or runs. Await it before refilling the store from the database. */
export async function whenWritesSettled(): Promise<void> {
  while (entries || held.length || running.size) {
    if (entries) await tail;
    else await Promise.all([...running].map(settled));
  }
}

/** Runs `work` as one entry of the queue, without a transaction of its own. Never await another entry inside. */
export function withTolvoLock<T>(work: () => Promise<T>): Promise<T> {
  return enqueue(work);
}

/**
 * Runs `work` inside a transaction. Only call it in an entry of the queue, or at the start, when nothing else uses the
 * file.
 */
export async function inTransaction<T>(db: SqlConnection, work: () => Promise<T>): Promise<T> {
  await db.run('BEGIN TRANSACTION');
  try {
    const result = await work();
    await db.run('COMMIT');
    return result;
  } catch (failure) {
    try {
      await db.run('ROLLBACK');
    } catch (error) {
      console.warn('[DatabaseUtils][withDbTransaction] rollback failed', error);
    }
    throw failure;
  }
}

/**
 * Runs `work` as one entry of the queue inside a transaction. A failure rolls everything back and reaches the caller.
 */
export function withDbTransaction<T>(work: () => Promise<T>): Promise<T> {
  return enqueue(() => inTransaction(getDb(), work));
}

/**
 * A transaction that empties the database for the next user. Once it has committed, the writes that waited for it and
 * all further ones are dropped until `acceptWrites` is called, when the store has been reloaded.
 */
export function withWipeTransaction<T>(work: () => Promise<T>): Promise<T> {
  return enqueue(async () => {
    // Makes SQLite overwrite deleted content instead of only freeing its space.
    await getDb().run('PRAGMA secure_delete = ON');
    const result = await inTransaction(getDb(), work);
    discarding = true;
    return result;
  });
}

/**
 * True from a wipe until the store is reloaded. An entry that waited in the queue behind the wipe must check this and
 * write nothing, since its data belongs to the user who has left.
 */
export function isEmptied(): boolean {
  return discarding;
}

export function acceptWrites(): void {
  discarding = false;
}
