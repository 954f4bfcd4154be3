import type { Columns } from './fullRow';
import {
  has,
  type LocalRow,
  mergeArchive,
  mergeAssignees,
  mergeCompletion,
  mergeDayRow,
  mergedDeletion,
  mergePin,
  mergeSortKey,
  mergeSortMode,
  type RemotePayload,
  resolveAttribution,
} from './mergeRules';
import type { SyncChange } from './records';
import { sanitizeListColor, seedFirstDueDate, toIsoUtc } from './values';

// For each kind of record the columns of its row once a remote change has been merged into it.

export function mergeTask(change: SyncChange, local: LocalRow): Columns {
  const payload = change.payload as RemotePayload;
  const { columns, rowClock, take } = mergeDayRow(change, local);
  return {
    ...columns,
    text: take('text') ?? '',
    time: take('time'),
    scheduleOptionId: take('scheduleOptionId'),
    dateStringUpdatedAt: toIsoUtc(take('dateStringUpdatedAt')),
    firstDueDate:
      local?.firstDueDate || payload.firstDueDate || seedFirstDueDate(columns.dateString, columns.createdDate),
    ...mergeCompletion(payload, local, rowClock),
    ...mergePin(payload, local),
    ...mergeAssignees(payload, local),
  };
}

export function mergeNote(change: SyncChange, local: LocalRow): Columns {
  const payload = change.payload as RemotePayload;
  const { columns, take, rowWins } = mergeDayRow(change, local);
  // The service may not know the document yet; the local one is never given up for none.
  const takesDocument = rowWins && payload.bodyCrdt != null;
  const document = takesDocument ? payload : local;
  return {
    ...columns,
    title: take('title') ?? '',
    body: take('body') ?? '',
    bodyCrdt: document?.bodyCrdt ?? null,
    bodyCrdtUpdatedAt: document?.bodyCrdtUpdatedAt ?? null,
    dateStringUpdatedAt: toIsoUtc(take('dateStringUpdatedAt')),
    ...mergePin(payload, local),
    ...mergeArchive(payload, local),
  };
}

export function mergeBookmark(change: SyncChange, local: LocalRow): Columns {
  const { columns, take } = mergeDayRow(change, local);
  return { ...columns, label: take('label') ?? '' };
}

/** A list has no clock of its own: each change holds what its author changed, and the last one to arrive counts. */
export function mergeList({ payload }: SyncChange, local: LocalRow): Columns {
  const remote = payload as RemotePayload;
  return {
    list: remote.list ?? local?.list ?? '',
    color: has(remote, 'color') ? sanitizeListColor(remote.color) : (local?.color ?? null),
    hiddenFromAll: has(remote, 'hiddenFromAll') ? Number(!!remote.hiddenFromAll) : (local?.hiddenFromAll ?? 0),
    deletedAt: mergedDeletion(remote, local),
    ...mergeSortKey(remote, local),
    ...mergeSortMode(remote, local),
    ...resolveAttribution(remote, local),
  };
}

export function mergeScheduleOption({ payload }: SyncChange, local: LocalRow): Columns {
  const remote = payload as RemotePayload;
  const take = (key: string) => (has(remote, key) ? remote[key] : (local?.[key] ?? null));
  return {
    text: take('text'),
    type: take('type'),
    offset: take('offset'),
    time: take('time'),
    deletedAt: mergedDeletion(remote, local),
    ...mergeSortKey(remote, local),
  };
}
