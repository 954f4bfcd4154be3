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
  /** The row's clock since then. */
  clock: string;
}

const field = (name: string) => `CASE WHEN json_valid(payload) THEN json_extract(payload, '$.${name}') END`;

/**
 * Who finishes a row also sends its day. That is void once the row is open again: it goes on to today by itself, and must
 * not take along what somebody else finishes. So it is when the screen was behind a pull, and the row has stayed on the
 * later day that others had given it.
 */
function forgetFinishedDay(changed: RowChanges | null, day: unknown): void {
  if (changed?.fields.dateString?.from.every((was) => was === day)) delete changed.fields.dateString;
}

/** Oldest first. A change that was just sent counts as long as its answer is being read. */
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
    // To a day that is yet to come no row goes by itself.
    if (isOpen || (storedDay > day && storedDay > today)) forgetFinishedDay(changed, day);
    return { operation, changed, clock };
  });
}

/** The store can be behind the row's clock, and log a later change with an earlier one. */
export const latestClock = (logged: readonly LoggedChange[]): string | undefined =>
  logged
    .flatMap(({ clock }) => clock ?? [])
    .sort()
    .at(-1);

/** What has to be sent; null for the whole row. */
export function changesToSend(logged: readonly LoggedChange[]): RowChanges | null {
  const written = logged.filter(({ operation }) => operation !== 'delete');
  const changes = written.flatMap(({ changed }) => changed ?? []);
  return changes.length && changes.length === written.length ? joinChanges(changes) : null;
}

/**
 * What the user has changed of a row that the service has; null when that cannot be told, and the later row counts as a
 * whole. If the service has a row that was new here, only its answer got lost.
 */
export function changesToKeep(logged: readonly LoggedChange[]): RowChanges | null {
  let changes: RowChanges | null = null;
  for (const { operation, changed, clock } of logged) {
    // What the user has deleted here can come back, by an undo or since the service keeps the row.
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
 * For a row that others take away, or whose change they do not take. The text that it has for them stays known: what the
 * user writes there next replaces that one, too.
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

/** The service has told of the row anew. */
export async function forgetToldText(id: string): Promise<void> {
  await getDb().run('DELETE FROM feed_meta WHERE key = ?', [toldText(id)]);
}
