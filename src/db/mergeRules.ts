import type { SqlRow } from '../platform/sqlite';
import { serializeAssigneeIds } from './assignees';
import type { Columns } from './fullRow';
import type { Attribution, Bookmark, Note, SyncChange, Task } from './records';
import { columnsOf, type DayEntity, type RowChanges } from './rowChanges';
import { parseUtcMillis, remoteFieldWins, stampPast, toIsoUtc } from './values';

// Merge rules for all kinds of records: the last writer wins. Fields that are edited on their own, such as the pin,
// have a timestamp of their own. All others share the row's `updatedDate`, called the row's clock.

/** A payload from the service. Any key may be missing, and any value may be of another type. */
export type RemotePayload = Record<string, any>;
export type LocalRow = SqlRow | null;
export type MergedColumn<Row> = Exclude<keyof Row, 'id'> & string;

export const has = (payload: RemotePayload, key: string) => payload[key] !== undefined;

/** The service decides who owns, wrote and last edited a record, so its values win without comparing clocks. */
export function resolveAttribution(payload: RemotePayload, local: LocalRow): Columns<keyof Attribution> {
  const from = (key: string) => (has(payload, key) ? payload[key] : (local?.[key] ?? null));
  return {
    ownerId: from('ownerId'),
    authorUserId: from('authorUserId'),
    lastEditedByUserId: from('lastEditedByUserId'),
  };
}

/**
 * When the record was deleted; null if it was not. An unreadable time from the service is ignored: the local value
 * stays.
 */
export function mergedDeletion({ deletedAt }: RemotePayload, local: LocalRow): string | null {
  const isReadable = !deletedAt || !Number.isNaN(parseUtcMillis(deletedAt));
  return deletedAt !== undefined && isReadable ? toIsoUtc(deletedAt) : (local?.deletedAt ?? null);
}

export function mergeSortKey(payload: RemotePayload, local: LocalRow): Columns<'sortKey' | 'sortKeyUpdatedAt'> {
  const localKey = local?.sortKey ?? null;
  if (!remoteFieldWins(payload.sortKeyUpdatedAt, local?.sortKeyUpdatedAt))
    return { sortKey: localKey, sortKeyUpdatedAt: local?.sortKeyUpdatedAt ?? null };
  return {
    sortKey: has(payload, 'sortKey') ? payload.sortKey : localKey,
    sortKeyUpdatedAt: toIsoUtc(payload.sortKeyUpdatedAt),
  };
}

/**
 * Whether the service's value replaces the local one. A value without a timestamp never does: it comes from an old
 * client, and may be out of date.
 */
const stampedWins = (stamp: unknown, localStamp: unknown) => !!stamp && remoteFieldWins(stamp, localStamp);

export function mergePin(payload: RemotePayload, local: LocalRow): Columns<'pinned' | 'pinnedUpdatedAt'> {
  if (has(payload, 'pinned') && stampedWins(payload.pinnedUpdatedAt, local?.pinnedUpdatedAt))
    return { pinned: payload.pinned ? 1 : 0, pinnedUpdatedAt: toIsoUtc(payload.pinnedUpdatedAt) };
  return { pinned: local?.pinned ?? 0, pinnedUpdatedAt: local?.pinnedUpdatedAt ?? null };
}

export function mergeAssignees(
  payload: RemotePayload,
  local: LocalRow,
): Columns<'assigneeUserIds' | 'assigneesUpdatedAt'> {
  if (Array.isArray(payload.assigneeUserIds) && stampedWins(payload.assigneesUpdatedAt, local?.assigneesUpdatedAt))
    return {
      assigneeUserIds: serializeAssigneeIds(payload.assigneeUserIds),
      assigneesUpdatedAt: toIsoUtc(payload.assigneesUpdatedAt),
    };
  return {
    assigneeUserIds: local?.assigneeUserIds ?? null,
    assigneesUpdatedAt: local?.assigneesUpdatedAt ?? null,
  };
}

/** If the service sends an empty `archivedDate`, the note leaves the archive. */
export function mergeArchive(payload: RemotePayload, local: LocalRow): Columns<'archivedDate' | 'archivedUpdatedAt'> {
  if (stampedWins(payload.archivedUpdatedAt, local?.archivedUpdatedAt))
    return { archivedDate: toIsoUtc(payload.archivedDate), archivedUpdatedAt: toIsoUtc(payload.archivedUpdatedAt) };
  return { archivedDate: local?.archivedDate ?? null, archivedUpdatedAt: local?.archivedUpdatedAt ?? null };
}

export function mergeSortMode(payload: RemotePayload, local: LocalRow): Columns<'sortMode' | 'sortModeUpdatedAt'> {
  if (stampedWins(payload.sortModeUpdatedAt, local?.sortModeUpdatedAt))
    return {
      sortMode: typeof payload.sortMode === 'string' ? payload.sortMode : null,
      sortModeUpdatedAt: toIsoUtc(payload.sortModeUpdatedAt),
    };
  return { sortMode: local?.sortMode ?? null, sortModeUpdatedAt: local?.sortModeUpdatedAt ?? null };
}

/**
 * A task that an old client completed has no `completedUpdatedAt`. `rowClock`, the time of the row's last change, is
 * used instead.
 */
export function mergeCompletion(
  payload: RemotePayload,
  local: LocalRow,
  rowClock: unknown,
): Columns<'completed' | 'completedDate' | 'completedUpdatedAt'> {
  const stamp = payload.completedUpdatedAt ?? (payload.completed === true ? rowClock : null);
  const completed = local?.completed ?? 0;
  const completedDate = local?.completedDate ?? null;
  if (!remoteFieldWins(stamp, local?.completedUpdatedAt))
    return { completed, completedDate, completedUpdatedAt: local?.completedUpdatedAt ?? null };
  return {
    completed: has(payload, 'completed') ? (payload.completed ? 1 : 0) : completed,
    completedDate: has(payload, 'completedDate') ? toIsoUtc(payload.completedDate) : completedDate,
    completedUpdatedAt: toIsoUtc(stamp),
  };
}

export interface RowMerge {
  /** Whether the service's version is the newer one. Fields without a timestamp of their own then come from it. */
  rowWins: boolean;
  rowClock: unknown;
  /** The merged value of a field that has no timestamp of its own. */
  take(key: string): any;
  /** The merged columns that tasks, notes and bookmarks have in common. */
  columns: Columns<MergedColumn<Task> & MergedColumn<Note> & MergedColumn<Bookmark>>;
}

export const rowClockOf = ({ payload, clientTimestamp }: SyncChange) =>
  (payload?.updatedDate as string) || clientTimestamp;

/**
 * `own` holds those of the user's unsent changes that win against the service's version. All other fields are merged as
 * if the user had not changed them.
 */
export function mergeDayRow(kind: DayEntity, change: SyncChange, local: LocalRow, own: RowChanges): RowMerge {
  const remote = change.payload as RemotePayload;
  const rowClock = rowClockOf(change);
  const rowWins = !local || remoteFieldWins(rowClock, own.since);
  const ownColumns = columnsOf(kind, own.fields);
  const take = (key: string) =>
    rowWins && has(remote, key) && !ownColumns.has(key) ? remote[key] : (local?.[key] ?? null);

  // If some of the user's changes have won, they are sent again, so the row must look newer than the service's version.
  // If none has won, the row counts as last changed at `own.since`.
  const ownClock = ownColumns.size ? stampPast(rowClock, local?.updatedDate) : own.since;
  const localClock = parseUtcMillis(ownClock);
  const remoteIsLater = Number.isNaN(localClock) || parseUtcMillis(rowClock) > localClock;
  return {
    rowWins,
    rowClock,
    take,
    columns: {
      dateString: take('dateString') ?? remote.dateString ?? null,
      createdDate: toIsoUtc(take('createdDate')) ?? local?.createdDate ?? toIsoUtc(remote.createdDate),
      listId: take('listId'),
      deletedAt: rowWins ? mergedDeletion(remote, local) : local.deletedAt,
      updatedDate: remoteIsLater ? toIsoUtc(rowClock) : ownClock,
      ...mergeSortKey(remote, local),
      ...resolveAttribution(remote, local),
    },
  };
}
