import type { SqlRow } from '../platform/sqlite';
import { getDb } from './connection';
import { submitBatch, submitWrite } from './queue';

// The outbox of entries for the notifications feed, and `feed_meta`, a key-value table that other modules use as well.

export interface FeedOutboxWrite {
  dedupeKey: string;
  type: string;
  /** The entry as JSON text. The app compares it with the stored text to see whether the entry has changed. */
  payload: string;
  createdAt: string;
}

export interface FeedOutboxRow extends FeedOutboxWrite {
  entry: any;
}

const COLUMNS = 'dedupeKey, type, payload, createdAt';

function readRow(row: SqlRow): FeedOutboxRow | null {
  try {
    return { ...(row as FeedOutboxWrite), entry: JSON.parse(row.payload) };
  } catch {
    // The callers deal with an unreadable entry: it is written anew or deleted.
    return null;
  }
}

/** An entry that is recorded again keeps its first `createdAt`, which decides when it is posted and when it expires. */
export async function putFeedOutboxRow({ dedupeKey, type, payload, createdAt }: FeedOutboxWrite): Promise<void> {
  await submitWrite(
    `INSERT INTO feed_outbox (${COLUMNS}) VALUES (?, ?, ?, ?)
     ON CONFLICT (dedupeKey) DO UPDATE SET type = excluded.type, payload = excluded.payload`,
    [dedupeKey, type, payload, createdAt],
  );
}

export async function getFeedOutboxRow(dedupeKey: string): Promise<FeedOutboxRow | null> {
  const { rows } = await getDb().run(`SELECT ${COLUMNS} FROM feed_outbox WHERE dedupeKey = ?`, [dedupeKey]);
  return rows.length ? readRow(rows[0]) : null;
}

/** All entries in the order in which they are to be posted. Unreadable ones are deleted. */
export async function getFeedOutboxRows(): Promise<FeedOutboxRow[]> {
  const { rows } = await getDb().run(`SELECT ${COLUMNS} FROM feed_outbox ORDER BY createdAt, dedupeKey`);
  const readable: FeedOutboxRow[] = [];
  for (const row of rows) {
    const read = readRow(row);
    if (read) readable.push(read);
    else await submitWrite('DELETE FROM feed_outbox WHERE dedupeKey = ?', [row.dedupeKey]);
  }
  return readable;
}

/** Deletes an entry that has been posted. If it was rewritten meanwhile, it stays and is posted again. */
export async function deleteFeedOutboxRowIfUnchanged(dedupeKey: string, payload: string): Promise<void> {
  await submitWrite('DELETE FROM feed_outbox WHERE dedupeKey = ? AND payload = ?', [dedupeKey, payload]);
}

/** Deletes entries that were recorded before `cutoff`. Of the others it keeps the newest `maxRows`. */
export async function pruneFeedOutbox(cutoff: string, maxRows: number): Promise<void> {
  await submitBatch([
    ['DELETE FROM feed_outbox WHERE createdAt < ?', [cutoff]],
    [
      `DELETE FROM feed_outbox WHERE dedupeKey NOT IN
       (SELECT dedupeKey FROM feed_outbox ORDER BY createdAt DESC, dedupeKey DESC LIMIT ?)`,
      [maxRows],
    ],
  ]);
}

export async function clearFeedOutboxTables(): Promise<void> {
  await submitBatch([['DELETE FROM feed_outbox'], ['DELETE FROM feed_meta']]);
}

export async function getFeedMeta(key: string): Promise<string | null> {
  const { rows } = await getDb().run('SELECT value FROM feed_meta WHERE key = ?', [key]);
  const value: unknown = rows[0]?.value;
  return typeof value === 'string' ? value : null;
}

export async function setFeedMeta(key: string, value: string | null): Promise<void> {
  await submitWrite(
    'INSERT INTO feed_meta (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    [key, value],
  );
}
