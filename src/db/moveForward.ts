import { monotonicNow } from '../lib/clock';
import { getTodayString } from '../lib/dates';
import { telemetry } from '../telemetry/telemetry';
import { getDb } from './connection';
import { withTolvoLock } from './queue';
import { IS_OPEN_NOTE, IS_OPEN_TASK } from './schema';

// Unfinished items of past days move to today. Each device moves its own rows, without changing their timestamps or
// sending the move.

export interface MovedRow {
  id: string;
  /** The day that the row was on before. */
  dateString: string;
}

export interface MovedTask extends MovedRow {
  time: string | null;
}

interface Kind {
  /** Name of the exported function that moves these rows, for the log messages. */
  name: string;
  table: 'tasks' | 'notes' | 'bookmarks';
  columns: string;
  /** SQL condition for unfinished rows. Only those are moved to today. */
  isUnfinished: string;
  /** Added to the metrics, so that moved notes and bookmarks can be told from moved tasks. */
  fields: { kind?: string };
}

const TASKS: Kind = {
  name: 'tolvoTasksForward',
  table: 'tasks',
  columns: 'id, dateString, time',
  isUnfinished: IS_OPEN_TASK,
  fields: {},
};

const NOTES: Kind = {
  name: 'tolvoNotesForward',
  table: 'notes',
  columns: 'id, dateString',
  isUnfinished: IS_OPEN_NOTE,
  fields: { kind: 'note' },
};

const BOOKMARKS: Kind = {
  name: 'tolvoBookmarksForward',
  table: 'bookmarks',
  columns: 'id, dateString',
  isUnfinished: 'deletedAt IS NULL',
  fields: { kind: 'bookmark' },
};

async function moveRows({ name, table, isUnfinished }: Kind, rows: readonly MovedRow[], today: string): Promise<void> {
  const db = getDb();
  try {
    await db.run('BEGIN TRANSACTION');
    for (const { id } of rows) {
      // The user may have finished or moved the item while this update waited in the queue.
      const { rowsAffected } = await db.run(
        `UPDATE ${table} SET dateString = ? WHERE id = ? AND dateString < ? AND ${isUnfinished}`,
        [today, id, today],
      );
      if (rowsAffected !== 1)
        console.warn(
          `[${name}] UPDATE matched`,
          rowsAffected,
          'rows for id',
          id,
          '— expected 1; row may have been deleted concurrently',
        );
    }
    await db.run('COMMIT');
  } catch (failure) {
    console.error(`[${name}] transaction failed, rolling back`, failure);
    try {
      await db.run('ROLLBACK');
    } catch (error) {
      console.error(`[${name}] rollback failed`, error);
    }
    throw failure;
  }
}

async function selectPastRows<Row extends MovedRow>(kind: Kind, today: string): Promise<Row[]> {
  const { name, table, columns, isUnfinished } = kind;
  const { rows } = await getDb().run<Row>(`SELECT ${columns} FROM ${table} WHERE dateString < ? AND ${isUnfinished}`, [
    today,
  ]);
  const sample = rows.slice(0, 3).map(({ id, dateString }) => ({ id, from: dateString }));
  if (!rows.length) console.info(`[${name}] no ${table} to tolvo to`, today);
  else if (table === 'tasks') console.info(`[${name}] tolvoing`, rows.length, 'rows to', today, '— sample:', sample);
  else console.info(`[${name}] tolvoing`, rows.length, 'rows to', today);
  return rows;
}

interface Outcome<Row> {
  movedIds: string[];
  rows: Row[];
  error?: unknown;
}

async function moveForward<Row extends MovedRow>(kind: Kind, trigger: string): Promise<Outcome<Row>> {
  const { name, fields } = kind;
  const start = monotonicNow();
  const elapsed = () => Math.round(monotonicNow() - start);
  try {
    const today = getTodayString();
    const rows = await selectPastRows<Row>(kind, today);
    if (rows.length) {
      await withTolvoLock(() => moveRows(kind, rows, today));
      console.info(`[${name}] success: moved`, rows.length, 'rows in', elapsed(), 'ms');
    }
    telemetry.metric('tolvo.run', elapsed(), { count: rows.length, trigger, ...fields });
    return { movedIds: rows.map(({ id }) => id), rows };
  } catch (error) {
    console.error(`[database][${name}] error`, error);
    const failure = error as { message?: string; code?: string } | null;
    telemetry.track('tolvo.failure', {
      duration_ms: elapsed(),
      trigger,
      message: failure?.message ?? String(error),
      code: failure?.code ?? null,
      ...fields,
    });
    return { movedIds: [], rows: [], error };
  }
}

// In the functions below, `trigger` names the caller for the metrics. None of them rejects: if a run fails, nothing is
// moved and the result has an `error`.

export async function tolvoTasksForward(trigger = 'unknown') {
  const { rows: movedTasks, ...outcome } = await moveForward<MovedTask>(TASKS, trigger);
  return { ...outcome, movedTasks };
}

export async function tolvoNotesForward(trigger = 'unknown') {
  const { rows: movedNotes, ...outcome } = await moveForward<MovedRow>(NOTES, trigger);
  return { ...outcome, movedNotes };
}

export async function tolvoBookmarksForward(trigger = 'unknown') {
  const { rows: movedBookmarks, ...outcome } = await moveForward<MovedRow>(BOOKMARKS, trigger);
  return { ...outcome, movedBookmarks };
}
