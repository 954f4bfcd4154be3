import { getTodayString } from '../lib/dates';
import { getDb } from './connection';
import { getFeedMeta } from './feedStore';
import { tableOf } from './loggedUpdate';
import { parsePayload } from './payloads';
import { type DayEntity, isDayEntity, joinChanges, type RowChanges } from './rowChanges';

interface LoggedChange {
  operation: string;
  /** Null for a change that may concern the whole row. */
  changed: RowChanges | null;
  /** The row's `updatedDate` after the change. */
  clock: string;
}

const field = (name: string) => `CASE WHEN json_valid(payload) THEN json_extract(payload, '$.${name}') END`;

/**
 * When a row is finished, its day is logged as well. The day is removed from the log again if the row has been
 * reopened, since each device moves open rows to today by itself. It is also removed if others had moved the row to a
 * later day that the screen did not show yet: their day stays.
 */
function forgetFinishedDay(changed: RowChanges | null, day: unknown): void {
  if (changed?.fields.dateString?.from.every((was) => was === day)) delete changed.fields.dateString;
}

/** A row's unsent changes, oldest first. `sentIds` adds the pushed changes whose answer is being processed. */
export async function readUnsentChanges(
  kind: DayEntity,
  id: string,
  { upTo = Number.MAX_SAFE_INTEGER, sentIds = [] }: { upTo?: number; sentIds?: readonly number[] } = {},
): Promise<LoggedChange[]> {
  const { rows } = await getDb().run(
    `SELECT operation, ${field('changed')} AS changed, ${field('updatedDate')} AS clock, ${field('dateString')} AS day,
       COALESCE(${field('archivedDate')}, NULLIF(${field('completed')}, 0)) IS NULL AS isOpen,
       (SELECT dateString FROM ${tableOf(kind)} WHERE id = entityId) AS storedDay FROM change_log
     WHERE entityType = ? AND entityId = ? AND id <= ? AND (synced = 0 OR id IN (SELECT value FROM json_each(?)))
     ORDER BY id`,
    [kind, id, upTo, JSON.stringify(sentIds)],
  );
  const isOpen = rows.at(-1)?.isOpen;
  const today = getTodayString();
  return rows.map(({ operation, changed: json, clock, day, storedDay }) => {
    const changed: RowChanges | null = JSON.parse(json ?? 'null');
    // By itself, a device moves rows to today and never further. So if the stored row is on a later day, somebody else
    // has moved it there.
    if (isOpen || (storedDay > day && storedDay > today)) forgetFinishedDay(changed, day);
    return { operation, changed, clock };
  });
}

/**
 * The latest `updatedDate` of the changes. It need not be that of the last change, which may have been made while the
 * screen showed an older version of the row.
 */
export const latestClock = (logged: readonly LoggedChange[]): string | undefined =>
  logged
    .flatMap(({ clock }) => clock ?? [])
    .sort()
    .at(-1);

/** The changes to send, joined into one; null when the whole row has to be sent. */
export function changesToSend(logged: readonly LoggedChange[]): RowChanges | null {
  const written = logged.filter(({ operation }) => operation !== 'delete');
  const changes = written.flatMap(({ changed }) => changed ?? []);
  return changes.length && changes.length === written.length ? joinChanges(changes) : null;
}

/**
 * The user's unsent changes of a row, for merging them with the service's version. Null when the log does not show
 * which fields were changed: the later version of the row then wins as a whole. An insert counts as no change, since
 * the service already has the row.
 */
export function changesToKeep(logged: readonly LoggedChange[]): RowChanges | null {
  let changes: RowChanges | null = null;
  for (const { operation, changed, clock } of logged) {
    // Changes made before a delete are kept: the row can come back, by an undo or because the service keeps it.
    if (operation === 'delete') continue;
    if (!changed && operation !== 'insert') return null;
    const change = changed ?? { since: clock, fields: {} };
    changes = changes && changed ? joinChanges([changes, change]) : change;
  }
  return changes;
}

const TEXT: Record<DayEntity, string> = { task: 'text', note: 'title', bookmark: 'label' };
const toldText = (id: string) => `toldText:${id}`;

/**
 * Drops the unsent changes of a row that others have deleted, or whose changes the service has refused. Remembers the
 * text that the others have, so that the user's next edit is recognised as a change of that text.
 */
export async function forgetUnsent(entityType: string, id: string): Promise<void> {
  const { rows } = await getDb().run(
    'DELETE FROM change_log WHERE entityType = ? AND entityId = ? AND synced = 0 RETURNING payload',
    [entityType, id],
  );
  if (!isDayEntity(entityType)) return;
  const changes = rows.map(({ payload }) => parsePayload(payload)?.changed as RowChanges | undefined);
  const [first] = changes.flatMap((changed) => changed?.fields[TEXT[entityType]] ?? []);
  if (first)
    await getDb().run('INSERT OR IGNORE INTO feed_meta (key, value) VALUES (?, ?)', [
      toldText(id),
      JSON.stringify(first.from[0]),
    ]);
}

export async function joinToldText(kind: DayEntity, id: string, { fields }: RowChanges): Promise<void> {
  const told = await getFeedMeta(toldText(id));
  if (told) fields[TEXT[kind]]?.from.push(JSON.parse(told));
}

/** Deletes the text that `forgetUnsent` has remembered. Call once the service has sent the row again. */
export async function forgetToldText(id: string): Promise<void> {
  await getDb().run('DELETE FROM feed_meta WHERE key = ?', [toldText(id)]);
}
