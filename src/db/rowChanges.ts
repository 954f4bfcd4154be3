import { getTodayString } from '../lib/dates';
import type { SqlValue } from '../platform/sqlite';
import type { ChangePayload } from './records';
import { LONG_AGO, remoteFieldWins } from './values';

// The log keeps beside each change of a task, note or bookmark which fields it was about and what they held before. Only
// these are sent, and when the service's version of the row arrives first, they alone stand against it (a three-way merge).
// So no device undoes what it has not touched.

/** The kinds of record that lie on a day and may belong to a list. */
export const DAY_ENTITIES = ['task', 'note', 'bookmark'] as const;
export type DayEntity = (typeof DAY_ENTITIES)[number];

export const isDayEntity = (type: string): type is DayEntity => DAY_ENTITIES.includes(type as DayEntity);

const DAY = ['dateString', 'dateStringUpdatedAt'];

/** What follows the row's clock. What changes together stands together, named by the first. */
const GROUPS: Record<DayEntity, string[][]> = {
  task: [['text'], [...DAY, 'firstDueDate'], ['listId'], ['time', 'scheduleOptionId']],
  note: [['title'], ['body', 'bodyCrdt', 'bodyCrdtUpdatedAt'], DAY, ['listId']],
  bookmark: [['label'], ['dateString'], ['listId']],
};

/** The fields that follow the row's clock. */
export const clockedFields = (kind: DayEntity) => GROUPS[kind].flat();

const groupsOf = (kind: DayEntity, columns: readonly string[]) =>
  GROUPS[kind].filter((group) => group.some((field) => columns.includes(field)));

/** These columns and all that changes together with one of them. */
export const withCompanions = (kind: DayEntity, columns: readonly string[]) =>
  new Set([...columns, ...groupsOf(kind, columns).flat()]);

interface FieldChange {
  /** The row's clock at the last change; `LONG_AGO` for one that gives way to any that somebody has made on purpose. */
  at: string;
  /** What the field has held here since the service last told of it. */
  from: unknown[];
}

/** By the first field of each group. */
export type FieldChanges = Record<string, FieldChange>;

export interface RowChanges {
  /** The row's clock before the first change. */
  since: string;
  fields: FieldChanges;
}

/** A note's text can be long, and its document has a stamp that tells as much. A time is told apart by its preset, too. */
function versionOf(field: string, record: ChangePayload): unknown {
  if (field === 'body' && record.bodyCrdt && record.bodyCrdtUpdatedAt) return record.bodyCrdtUpdatedAt;
  if (field === 'time' && record.time && record.scheduleOptionId) return `${record.time} ${record.scheduleOptionId}`;
  return record[field] || null;
}

const STORED_VERSIONS: Record<string, string> = {
  body: "COALESCE(CASE WHEN bodyCrdt <> '' THEN NULLIF(bodyCrdtUpdatedAt, '') END, NULLIF(body, ''))",
  time: "NULLIF(time, '') || COALESCE(' ' || NULLIF(scheduleOptionId, ''), '')",
};

/** The same of a stored row. */
const storedVersion = (field: string) => STORED_VERSIONS[field] ?? `NULLIF(${field}, '')`;

/**
 * For a change of these columns on a screen that is behind the stored row: what the change does to that row, as JSON, and
 * whether the screen is behind at all. `before` is the record as the screen showed it. `?1` is the time of the change.
 */
export function unseenChange(kind: DayEntity, columns: readonly string[], before: ChangePayload) {
  const fields = groupsOf(kind, columns).map(([field]) => field);
  const changes = fields.map(
    (field) => `'${field}', json_object('at', ?1, 'from', json_array(${storedVersion(field)}))`,
  );
  return {
    json: `json_object('since', updatedDate, 'fields', json_object(${changes.join(', ')}))`,
    isBehind: ['updatedDate < ?', ...fields.map((field) => `${storedVersion(field)} IS NOT ?`)].join(' OR '),
    params: [before.updatedDate, ...fields.map((field) => versionOf(field, before))] as SqlValue[],
  };
}

const finishes = (before: ChangePayload, after: ChangePayload) =>
  (!!after.completed && !before.completed) || (!!after.archivedDate && !before.archivedDate);

export function changesOf(kind: DayEntity, before: ChangePayload, after: ChangePayload): RowChanges {
  const fields: FieldChanges = {};
  const isChanged = (field: string) => (before[field] ?? null) !== (after[field] ?? null);
  for (const group of GROUPS[kind]) {
    const [field] = group;
    // Each device moves unfinished rows to today by itself. The day on which one is finished has to be told.
    if (group.some(isChanged) || (field === 'dateString' && finishes(before, after)))
      fields[field] = { at: after.updatedDate as string, from: [versionOf(field, before)] };
  }
  return { since: before.updatedDate as string, fields };
}

/** While a note is written without a connection its versions are many; the service has the oldest or one of the newest. */
const MAX_VERSIONS = 40;

/** Several changes of a row as one, oldest first. */
export function joinChanges(changes: readonly RowChanges[]): RowChanges {
  const fields: FieldChanges = {};
  for (const change of changes)
    for (const [field, { at, from }] of Object.entries(change.fields)) {
      const [oldest, ...others] = [...(fields[field]?.from ?? []), ...from];
      fields[field] = { at, from: [oldest, ...others.slice(-MAX_VERSIONS)] };
    }
  // The screen can show a clock that the row has lost again with a refused change; one of the entries tells the row's own.
  return { since: changes.map(({ since }) => since).sort()[0], fields };
}

function isKnownHere(field: string, { from }: FieldChange, remote: ChangePayload): boolean {
  const version = versionOf(field, remote);
  // Nobody takes a row out of its list: it has lost that with the list.
  if (field === 'listId' && !version) return true;
  const today = getTodayString();
  const wasCarried = (day: unknown) => (day as string) <= today && (version as string) < (day as string);
  return from.some((value) => value === version || (field === 'dateString' && wasCarried(value)));
}

/**
 * The changes that stay on top of the service's version: those of fields that nobody else has changed, and those that
 * are later than it. So do all that were made since the service refused what the row held.
 */
export function changesThatStay(
  { since, fields }: RowChanges,
  remote: ChangePayload,
  remoteClock: unknown,
): FieldChanges {
  const stays = ([field, change]: [string, FieldChange]) =>
    since === LONG_AGO || isKnownHere(field, change, remote) || !remoteFieldWins(remoteClock, change.at);
  return Object.fromEntries(Object.entries(fields).filter(stays));
}

/** Rebases changes on the service's version: from now on they are later than that, unless they give way. */
export function changesAgainst(remote: ChangePayload, since: string, fields: FieldChanges, now: string): RowChanges {
  const rebased = Object.entries(fields).map(([field, { at }]) => [
    field,
    { at: at !== LONG_AGO && remoteFieldWins(since, at) ? now : at, from: [versionOf(field, remote)] },
  ]);
  return { since, fields: Object.fromEntries(rebased) };
}

/** Every column that the changes speak for. */
export function columnsOf(kind: DayEntity, fields: FieldChanges): Set<string> {
  return new Set(GROUPS[kind].filter(([field]) => field in fields).flat());
}

/**
 * What a payload tells of a row, without the fields that were left alone. The service knows one clock for all fields that
 * have no stamp, so what was changed earlier goes first, by the clock of its own change.
 */
export function changedParts(kind: DayEntity, payload: ChangePayload, { since, fields }: RowChanges): ChangePayload[] {
  // The store can be behind the row's clock, and log a later change with an earlier one.
  const clock = [payload.updatedDate as string, ...Object.values(fields).map(({ at }) => at)].sort().at(-1)!;
  const last: ChangePayload = { ...payload, updatedDate: clock };
  const earlier = new Map<string, ChangePayload>();
  for (const group of GROUPS[kind]) {
    const change = fields[group[0]];
    // What gives way replaces the version that is known here, and none that is later.
    const at = change?.at === LONG_AGO ? since : change?.at;
    const part = at < clock ? (earlier.get(at) ?? { updatedDate: at }) : null;
    if (part) earlier.set(at, part);
    for (const field of group) {
      if (part) part[field] = payload[field];
      if (part || !change) delete last[field];
    }
  }
  return [...[...earlier.keys()].sort().map((at) => earlier.get(at)!), last];
}
