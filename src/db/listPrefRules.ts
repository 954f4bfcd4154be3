import { keyed } from '../lib/keyed';
import { isListSharedWithMe } from './listOrder';
import { isKnownListSortMode } from './listSortModes';
import type { List, ListPrefField, ListUserPrefs } from './records';

// The owner of a list chooses its colour, place, sort mode and visibility. Members of a shared list can choose their
// own values, which apply on their screens only.

export const LIST_PREF_FIELDS: readonly ListPrefField[] = ['sortKey', 'color', 'hiddenFromAll', 'sortMode'];

// `displayListFields` as SQL, for a query in which `l` is the list and `p` the user's own values.
export const LIST_COLOR_SQL = 'COALESCE(p.color, l.color)';
export const LIST_HIDDEN_SQL = 'COALESCE(p.hiddenFromAll, CASE WHEN l.ownerId IS NULL THEN l.hiddenFromAll ELSE 0 END)';

export function ownerListColor(list: Pick<List, 'color' | 'ownerColor'>): string | null | undefined {
  return list.ownerColor === undefined ? list.color : list.ownerColor;
}

export function ownerListHidden(list: Pick<List, 'hiddenFromAll' | 'ownerHiddenFromAll'>): boolean {
  return !!(list.ownerHiddenFromAll === undefined ? list.hiddenFromAll : list.ownerHiddenFromAll);
}

/**
 * The colour and visibility that apply for this user. If somebody else owns the list, their choice to hide it does not
 * count.
 */
export function displayListFields(list: List): { color: string | null; hiddenFromAll: boolean } {
  return {
    color: list.userColor ?? ownerListColor(list) ?? null,
    hiddenFromAll: !!(list.userHiddenFromAll ?? (list.ownerId ? false : ownerListHidden(list))),
  };
}

export interface SortModeSources {
  userSortMode?: string | null;
  listSortMode?: string | null;
  allSortMode: string;
  sharedWithMe: boolean;
}

export function resolveListSortMode({
  userSortMode,
  listSortMode,
  allSortMode,
  sharedWithMe,
}: SortModeSources): string {
  if (sharedWithMe && isKnownListSortMode(userSortMode)) return userSortMode;
  return isKnownListSortMode(listSortMode) ? listSortMode : allSortMode;
}

export function userSortPick(list: Pick<List, 'userSortMode'>): string | null {
  return isKnownListSortMode(list.userSortMode) ? list.userSortMode : null;
}

/**
 * Where a chosen sort mode is stored: on this device for the All filter, in the user's preferences for a list that
 * others share with them, and in the list itself for the user's own list.
 */
export function sortPickTargetFor(
  list: List | null | undefined,
  roleByResourceId: Record<string, string>,
): 'device' | 'pref' | 'list' {
  if (!list) return 'device';
  return isListSharedWithMe(list, roleByResourceId) ? 'pref' : 'list';
}

/** Returns only the valid values. The sort key is left out as well, since another action writes it. */
export function normalizeListPrefsWrite(input: object | null | undefined): ListUserPrefs {
  const write: ListUserPrefs = {};
  if (!input) return write;
  const { color, hiddenFromAll, sortMode } = input as Record<string, unknown>;
  if ('color' in input && (color == null || (typeof color === 'string' && color))) write.color = color ?? null;
  if ('hiddenFromAll' in input && (hiddenFromAll == null || typeof hiddenFromAll === 'boolean'))
    write.hiddenFromAll = hiddenFromAll ?? null;
  if ('sortMode' in input && (sortMode == null || isKnownListSortMode(sortMode))) write.sortMode = sortMode ?? null;
  return write;
}

export interface SharedListEdit {
  list: List;
  color?: string | null;
  hidden?: boolean | null;
  useOwnerColor?: boolean;
}

/** The user's own values that change when they edit a list shared with them. Empty if no value changes. */
export function sharedListPrefChanges({ list, color, hidden, useOwnerColor }: SharedListEdit): ListUserPrefs {
  const changes: ListUserPrefs = {};
  if (useOwnerColor) {
    if (list.userColor) changes.color = null;
  } else if (color && color !== list.color) changes.color = color;
  if (!!hidden !== !!list.hiddenFromAll) changes.hiddenFromAll = !!hidden;
  return changes;
}

export interface FetchedListPrefs {
  /** The fields that the service's answer contains. All other fields keep their stored values. */
  fields: ListPrefField[];
  prefs: Record<string, ListUserPrefs>;
}

function acceptedValue(field: ListPrefField, value: unknown): string | boolean | null {
  if (field === 'hiddenFromAll') return typeof value === 'boolean' ? value : null;
  return typeof value === 'string' && value ? value : null;
}

/** Reads the user's list preferences from the service's answer. Null when the answer contains none of their fields. */
export function parseFetchedListPrefs(answer: unknown): FetchedListPrefs | null {
  if (!Array.isArray(answer)) return null;
  const entries: Array<Record<string, unknown> & { listId: string }> = answer.filter(
    (entry) => typeof entry?.listId === 'string',
  );
  const fields = LIST_PREF_FIELDS.filter((field) => entries.every((entry) => field in entry));
  if (!fields.length) return null;
  const prefsOf = (entry: Record<string, unknown>): ListUserPrefs =>
    Object.fromEntries(fields.map((field) => [field, acceptedValue(field, entry[field])]));
  return { fields, prefs: keyed(entries.map((entry) => [entry.listId, prefsOf(entry)] as const)) };
}
