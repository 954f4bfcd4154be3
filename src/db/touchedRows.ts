import type { SqlConnection, SqlStatement } from '../platform/sqlite';
import { getDb } from './connection';
import { isEmptied } from './queue';
import { TABLES, type TableName } from './schema';

// Tracks which rows were written since the store last read them. Database triggers do this, so that no merge, move or
// repair can forget it.

/**
 * The tables whose rows the store holds. The value is the column under which the store files a row, such as its day.
 */
const PLACES = {
  tasks: 'dateString',
  notes: 'dateString',
  bookmarks: 'dateString',
  attachments: 'taskId',
  lists: 'id',
  list_user_prefs: 'listId',
  schedule_options: 'id',
  settings: 'id',
} as const satisfies Partial<Record<TableName, string>>;

export type TouchedTable = keyof typeof PLACES;

/** The ids of a table's written rows, and every place, such as a day, under which the store may still have them. */
export interface TouchedRows {
  ids: Set<string>;
  places: Set<string>;
}

export interface Touched {
  /** The written rows by table. Null when every row has to be read again. */
  rows: Map<TouchedTable, TouchedRows> | null;
  /**
   * The number of the last write that `rows` covers. `forgetTouchedRows` stops there, since rows written later have yet
   * to be read.
   */
  upTo: number;
}

/** After more writes than this, the store reads all rows again, which is less work than looking up the written ones. */
const MAX_LOOKED_UP = 5000;
const UNKNOWN = 'unknown';

let noting: SqlConnection | null = null;

function triggersOf(table: TouchedTable): SqlStatement[] {
  const place = PLACES[table];
  const key = table === 'list_user_prefs' ? 'listId' : 'id';
  const columns = Object.keys(TABLES[table]);
  const all = (row: 'OLD' | 'NEW') => `(${columns.map((column) => `${row}.${column}`).join(', ')})`;
  const note = (row: 'OLD' | 'NEW') =>
    `INSERT INTO touched_rows (source, id, place) VALUES ('${table}', ${row}.${key}, ${row}.${place});`;
  const trigger = (event: string, body: string): SqlStatement => [
    `CREATE TEMP TRIGGER IF NOT EXISTS touched_${table}_${event} AFTER ${event} ON main.${table} ${body}`,
  ];
  return [
    trigger('INSERT', `BEGIN ${note('NEW')} END`),
    trigger('DELETE', `BEGIN ${note('OLD')} END`),
    // A full pull writes every row again, but most of them stay the same. Those are not recorded as written.
    trigger('UPDATE', `WHEN ${all('OLD')} IS NOT ${all('NEW')} BEGIN ${note('OLD')} ${note('NEW')} END`),
  ];
}

/** Starts to record which rows are written. Call before the store is built. */
export async function noteTouchedRows(): Promise<void> {
  const db = getDb();
  if (noting === db) return;
  await db.run('CREATE TEMP TABLE IF NOT EXISTS touched_rows (seq INTEGER PRIMARY KEY, source TEXT, id, place)');
  await db.runBatch((Object.keys(PLACES) as TouchedTable[]).flatMap(triggersOf));
  noting = db;
}

/** Call when something other than this connection has written, such as a widget: all rows are then read again. */
export function noteForeignWrites(): void {
  if (noting === getDb()) void noting.run('INSERT INTO touched_rows (source) VALUES (?)', [UNKNOWN]);
}

export async function getTouchedRows(): Promise<Touched> {
  const db = getDb();
  if (noting !== db) return { rows: null, upTo: 0 };
  const [{ count, last }] = (await db.run('SELECT COUNT(*) AS count, MAX(seq) AS last FROM touched_rows')).rows;
  const upTo: number = last ?? 0;
  if (count > MAX_LOOKED_UP || isEmptied()) return { rows: null, upTo };

  const rows = new Map<TouchedTable, TouchedRows>();
  const touched = await db.run('SELECT DISTINCT source, id, place FROM touched_rows WHERE seq <= ?', [upTo]);
  for (const { source, id, place } of touched.rows) {
    if (source === UNKNOWN) return { rows: null, upTo };
    const found = rows.get(source) ?? { ids: new Set(), places: new Set() };
    rows.set(source, found);
    found.ids.add(id);
    found.places.add(place);
  }
  return { rows, upTo };
}

/**
 * Deletes the records of written rows that `getTouchedRows` has returned. Call once the store has read these rows
 * again.
 */
export async function forgetTouchedRows({ upTo }: Touched): Promise<void> {
  if (upTo) await getDb().run('DELETE FROM touched_rows WHERE seq <= ?', [upTo]);
}
