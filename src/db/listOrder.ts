import { compareText, isValidSortKey, keyBetween, keysBetween } from '../lib/sortKeys';
import type { List } from './records';

// Lists are ordered by their effective sort key. This is the signed-in user's own key for the list if there is one,
// otherwise the key that its owner gave it.

type Keyed = Pick<List, 'sortKey' | 'userSortKey'>;
type RoleMap = Readonly<Record<string, string>>;

export interface ListOrderWrite {
  id: string;
  sortKey: string;
  /**
   * True if `sortKey` is the signed-in user's own key for a list that others share with them. False if it is the key of
   * the list itself.
   */
  personal: boolean;
}

export function effectiveListSortKey(list: Keyed): string | null {
  return list.userSortKey ?? list.sortKey ?? null;
}

export function compareListSortKeys(a: Keyed & { id?: string }, b: Keyed & { id?: string }): number {
  return compareText(effectiveListSortKey(a), effectiveListSortKey(b)) || compareText(a.id, b.id);
}

export function isListSharedWithMe(
  list: Pick<List, 'id' | 'ownerId'> | null | undefined,
  roleByResourceId: RoleMap,
): boolean {
  return !!list && (!!list.ownerId || !!roleByResourceId[list.id]);
}

/** The lists that belong to the user, without those that others share with them, in display order. */
export function ownLists<L extends Keyed & Pick<List, 'id' | 'ownerId'>>(
  lists: readonly L[],
  roleByResourceId: RoleMap,
): L[] {
  return lists.filter((list) => !isListSharedWithMe(list, roleByResourceId)).sort(compareListSortKeys);
}

/**
 * The list that an item goes to if the user has not chosen one. Never somebody else's list, since all its members could
 * read the item.
 */
export function firstWritableList<L extends Keyed & Pick<List, 'id' | 'ownerId'>>(
  lists: readonly L[],
  roleByResourceId: RoleMap,
): L | null {
  return ownLists(lists, roleByResourceId)[0] ?? null;
}

export function sortKeyAtEnd(lists: readonly Keyed[]): string {
  const last = lists.map(effectiveListSortKey).filter(isValidSortKey).sort(compareText).at(-1);
  return keyBetween(last ?? null, null);
}

/** The writes that move a list. Only that list gets a new key, unless there is no room between its neighbours' keys. */
export function planListMove<L extends Keyed & { id: string }>(
  lists: readonly L[],
  id: string,
  targetIndex: number,
  isPersonal: (list: L) => boolean,
): ListOrderWrite[] {
  const from = lists.findIndex((list) => list.id === id);
  const to = Math.max(0, Math.min(targetIndex, lists.length - 1));
  if (from < 0 || to === from) return [];

  const moved = lists[from];
  const order = lists.toSpliced(from, 1).toSpliced(to, 0, moved);
  const neighbours = [order[to - 1], order[to + 1]];
  const [before, after] = neighbours.map((list) => (list && effectiveListSortKey(list)) || null);
  if ((neighbours[0] && !before) || (neighbours[1] && !after)) return planListReKey(order, isPersonal);
  try {
    return [{ id, sortKey: keyBetween(before, after), personal: isPersonal(moved) }];
  } catch {
    // No key fits between keys that are equal, out of order or malformed, so all lists get new ones.
    return planListReKey(order, isPersonal);
  }
}

/** Fresh keys for all lists, in the order given. */
export function planListReKey<L extends { id: string }>(
  lists: readonly L[],
  isPersonal: (list: L) => boolean,
): ListOrderWrite[] {
  const keys = keysBetween(null, null, lists.length);
  return lists.map((list, index) => ({ id: list.id, sortKey: keys[index], personal: isPersonal(list) }));
}
