import type { SqlRow } from '../platform/sqlite';
import { areAccountPresetsJoined } from './accountPresets';
import { readRows } from './bulkRead';
import { getDb } from './connection';
import { payloadOf, tableOf } from './loggedUpdate';
import { changedValues, parsePayload } from './payloads';
import type { ChangeLogRow, ChangePayload, EntityType, Operation, PendingChange, SyncChange } from './records';
import { changedParts, DAY_ENTITIES, type DayEntity, isDayEntity, type RowChanges } from './rowChanges';
import { TABLES } from './schema';
import { changesToSend, latestClock, readUnsentChanges } from './unsentChanges';

// The unsynced rows of the change log, folded into one change per record.

/** All unsynced log rows of one record, with the values of the newest. */
interface PendingGroup {
  entityType: EntityType;
  entityId: string;
  minId: number;
  maxId: number;
  hasInsert: number;
  /** The ids of the log rows, joined by commas. */
  coveredIds: string;
  operation: Operation;
  payload: ChangePayload | null;
  clientTimestamp: string;
  /** The record's current row in its table. Only set for tasks, notes and bookmarks. */
  stored?: SqlRow;
}

/**
 * The records with unsent changes, those with the oldest change first. `condition` limits which change-log rows are
 * read.
 */
async function readGroups(condition: string, params: string[], limit = -1): Promise<PendingGroup[]> {
  // Reading one JSON column is much faster than reading many columns. The payload stays a column of its own: it is JSON
  // already, and would only have to be escaped.
  const { rows } = await getDb().run(
    `SELECT json_array(pending.entityType, pending.entityId, minId, maxId, hasInsert, coveredIds, newest.operation,
                       newest.clientTimestamp) AS json, newest.payload
     FROM (SELECT entityType, entityId, MIN(id) AS minId, MAX(id) AS maxId, MAX(operation = 'insert') AS hasInsert,
           GROUP_CONCAT(id) AS coveredIds
           FROM change_log WHERE synced = 0 ${condition} GROUP BY entityType, entityId) AS pending
     JOIN change_log AS newest ON newest.id = pending.maxId
     ORDER BY pending.minId LIMIT ?`,
    [...params, limit],
  );
  return rows.map(({ json, payload }) => {
    const [entityType, entityId, minId, maxId, hasInsert, coveredIds, operation, clientTimestamp] = JSON.parse(json);
    const group = { entityType, entityId, minId, maxId, hasInsert, coveredIds, operation, clientTimestamp };
    return { ...group, payload: parsePayload(payload) };
  });
}

/**
 * The ids of the lists that the tasks and notes of a push belong to. Lists that are part of the push themselves are
 * left out.
 */
function listsNamedBy(page: PendingGroup[]): string[] {
  const onPage = new Set(page.filter(({ entityType }) => entityType === 'list').map(({ entityId }) => entityId));
  const named = new Set<string>();
  for (const { entityType, operation, payload } of page) {
    if ((entityType !== 'task' && entityType !== 'note') || operation === 'delete') continue;
    const listId = payload?.listId;
    if (typeof listId === 'string' && !onPage.has(listId)) named.add(listId);
  }
  return [...named];
}

/**
 * The service refuses an item whose list it does not know. So if a push contains an item of a new list, but not the
 * list itself, the list is added. To make room, the last changes that are not lists are left for the next push.
 */
async function withNamedLists(page: PendingGroup[]): Promise<PendingGroup[]> {
  const ids = listsNamedBy(page);
  if (!ids.length) return page;
  const lists = await readGroups(`AND entityType = 'list' AND entityId IN (SELECT value FROM json_each(?))`, [
    JSON.stringify(ids),
  ]);
  const inserts = lists.filter(({ hasInsert, operation }) => hasInsert && operation !== 'delete');

  const remaining = [...page];
  let toRemove = inserts.length;
  for (let index = remaining.length - 1; index >= 0 && toRemove > 0; index--) {
    if (remaining[index].entityType === 'list') continue;
    remaining.splice(index, 1);
    toRemove--;
  }
  if (toRemove > 0) return page;
  return [...remaining, ...inserts].sort((a, b) => a.minId - b.minId);
}

function operationOf({ operation, hasInsert }: PendingGroup): Operation {
  if (operation === 'delete') return 'delete';
  return hasInsert ? 'insert' : operation;
}

/**
 * Lists, presets and settings only send their changed fields, so the fields of all log rows are joined. Each field
 * keeps the time of its change, so that a push repeated after a lost answer does not undo later changes by others.
 */
async function unionOf({
  entityType,
  entityId,
  maxId,
}: PendingGroup): Promise<Pick<SyncChange, 'payload' | 'fieldTimes'>> {
  // Reads up to `maxId`, the newest log row when the push was put together. Rows logged since then go with the next
  // push.
  const { rows } = await getDb().run<Pick<ChangeLogRow, 'payload' | 'clientTimestamp'>>(
    `SELECT payload, clientTimestamp FROM change_log
     WHERE entityType = ? AND entityId = ? AND synced = 0 AND id <= ? ORDER BY id`,
    [entityType, entityId, maxId],
  );
  let union: ChangePayload | null = null;
  const fieldTimes: Record<string, string> = {};
  for (const { payload: text, clientTimestamp } of rows) {
    const payload = parsePayload(text);
    if (!payload) continue;
    const values = changedValues(payload);
    union = Object.assign(union ?? {}, values);
    for (const field of Object.keys(values)) fieldTimes[field] = clientTimestamp;
  }
  return rows.length > 1 ? { payload: union, fieldTimes } : { payload: union };
}

/**
 * Adds the records' current rows. A log entry holds what the screen showed, which was already out of date if a repair
 * or a pull had changed the row shortly before.
 */
async function addStored(page: PendingGroup[]): Promise<void> {
  for (const kind of DAY_ENTITIES) {
    const changed = page.filter(({ entityType, operation }) => entityType === kind && operation !== 'delete');
    if (!changed.length) continue;
    const table = tableOf(kind);
    const ids = JSON.stringify(changed.map(({ entityId }) => entityId));
    const source = `${table} WHERE id IN (SELECT value FROM json_each(?))`;
    const { rows } = await readRows(Object.keys(TABLES[table]), source, [ids]);
    const byId = new Map(rows.map((row) => [row.id, row]));
    for (const group of changed) group.stored = byId.get(group.entityId);
  }
}

/**
 * The log holds the whole row, but only the changed fields are sent, since somebody else may have changed the others. A
 * new row is sent whole, and its later changes as separate parts. So if the service already has the row, because only
 * the answer to an earlier push was lost, edits that others have made since are not overwritten.
 */
async function rowParts(kind: DayEntity, { entityId, minId, maxId, stored }: PendingGroup, logged: ChangePayload) {
  const { changed: last, updatedDate } = logged;
  const unsent = minId === maxId ? [] : await readUnsentChanges(kind, entityId, { upTo: maxId });
  // An update of a deleted row is sent with the row's `deletedAt`, so that the row stays deleted. A delete that was
  // logged after `maxId` goes with the next push, unless the user undoes it before.
  const isDeleted = unsent.findLast((change) => change.operation !== 'update')?.operation === 'delete';
  const deletedAt = isDeleted ? stored?.deletedAt : null;
  const row = stored ? payloadOf(kind, { ...stored, deletedAt }) : { ...logged, changed: undefined };
  row.updatedDate = [row.updatedDate, updatedDate ?? '', latestClock(unsent) ?? ''].sort().at(-1);
  // `unsent` is empty if `logged` is the only entry, or if a note has just been edited again: its entries were then
  // merged into a newer one, which the next push sends.
  if (!unsent.length) return last ? changedParts(kind, row, last as RowChanges) : [row];
  const [{ operation, changed, clock }, ...later] = unsent;
  const isNew = operation === 'insert' && !changed;
  const changes = changesToSend(isNew ? later : unsent);
  if (!changes || (isNew && row.updatedDate === clock)) return [row];
  if (!isNew) return changedParts(kind, row, changes);
  // The first part creates the row. If the service refuses it, the later parts must not create the row instead: without
  // a day they cannot.
  delete changes.fields.dateString;
  return [{ ...row, updatedDate: clock }, ...changedParts(kind, row, changes)];
}

async function contentOf(group: PendingGroup): Promise<Pick<PendingChange, 'payload' | 'fieldTimes' | 'earlier'>> {
  const { entityType, operation, payload: logged } = group;
  if (!logged || operation === 'delete') return { payload: logged };
  if (isDayEntity(entityType)) {
    const parts: ChangePayload[] = await rowParts(entityType, group, logged);
    const payload = parts.pop()!;
    return parts.length ? { payload, earlier: parts } : { payload };
  }
  if (entityType !== 'schedule_option' || (await areAccountPresetsJoined())) return unionOf(group);
  const { changed: _, ...preset } = logged;
  return { payload: preset };
}

async function toPendingChange(group: PendingGroup): Promise<PendingChange> {
  const { entityType, entityId, maxId, clientTimestamp } = group;
  return {
    id: maxId,
    entityType,
    entityId,
    operation: operationOf(group),
    ...(await contentOf(group)),
    clientTimestamp,
    coveredIds: group.coveredIds.split(',').map(Number),
  };
}

/** One change for each record that has unsent rows in the log. Records come in the order of their oldest unsent row. */
export async function getPendingChanges(limit = 500): Promise<PendingChange[]> {
  const groups = await readGroups('', [], limit);
  const page = groups.length === limit ? await withNamedLists(groups) : groups;
  await addStored(page);
  const pending: PendingChange[] = [];
  for (const group of page) pending.push(await toPendingChange(group));
  return pending;
}
