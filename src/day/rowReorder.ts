import type { ItemRow } from '../daylist/dayRow';
import { isValidSortKey, keyBetween } from '../lib/sortKeys';
import { zoneOf } from './rowOrder';

// A drop gives an order of ids. This turns it into the order of all the day's rows, hidden ones included, and into the
// new sort keys that make it last.

export interface Drop {
  /** The ids in their new order. */
  ids: readonly string[];
  /** The row under the finger. Without it the fewest rows that explain the new order count as moved. */
  movedId?: string | null;
  /** The rows that the page shows, in their order before the drop. */
  visible: readonly ItemRow[];
  /** Every row of the page's order: also completed rows that hide, and rows of other lists. */
  all: readonly ItemRow[];
}

export interface Reorder {
  rows: ItemRow[];
  /** The rows with new keys, as they stand in `rows`. */
  changed: ItemRow[];
}

/** The longest run of rows that the drop left in their old order among themselves. */
function stayingIds(newOrder: readonly string[], oldPlace: ReadonlyMap<string, number>, movedId: string | null) {
  const ids = newOrder.filter((id) => id !== movedId);
  const places = ids.map((id) => oldPlace.get(id) ?? 0);
  if (places.every((place, index) => !index || places[index - 1] < place)) return new Set(ids);
  const best: Array<{ length: number; before: number }> = [];
  let end = -1;
  ids.forEach((id, index) => {
    const place = oldPlace.get(id) ?? 0;
    let before = -1;
    for (let other = 0; other < index; other++) {
      const fits = (oldPlace.get(ids[other]) ?? 0) < place;
      if (fits && (before < 0 || best[other].length > best[before].length)) before = other;
    }
    best.push({ length: before < 0 ? 1 : best[before].length + 1, before });
    if (end < 0 || best[index].length > best[end].length) end = index;
  });
  const staying = new Set<string>();
  for (let index = end; index >= 0; index = best[index].before) staying.add(ids[index]);
  return staying;
}

/** Only the moved rows leave their places: each goes next to its new neighbour, whatever lies hidden in between. */
function mergedOrder({ ids, movedId = null, visible, all }: Drop): ItemRow[] {
  const oldPlace = new Map(visible.map(({ id }, index) => [id, index]));
  const newOrder = ids.filter((id) => oldPlace.has(id));
  const staying = stayingIds(newOrder, oldPlace, movedId);
  const byId = new Map(all.map((row) => [row.id, row]));
  const moving = new Set(newOrder.filter((id) => !staying.has(id) && byId.has(id)));
  const merged = all.filter(({ id }) => !moving.has(id));

  newOrder.forEach((id, index) => {
    const row = byId.get(id);
    if (!row || !moving.has(id)) return;
    const above = byId.get(newOrder[index - 1]);
    const below = byId.get(newOrder.slice(index + 1).find((next) => staying.has(next)) ?? '');
    const belongsBelow = !above || (zoneOf(above) !== zoneOf(row) && below && zoneOf(below) === zoneOf(row));
    if (belongsBelow) merged.splice(below ? merged.indexOf(below) : merged.length, 0, row);
    else merged.splice(merged.indexOf(above) + 1, 0, row);
  });
  return merged;
}

/** Rows of other zones may stand in between, such as a completed one that is held in its place: they are passed over. */
function neighbourKeys(rows: readonly ItemRow[], index: number): [lower: string | null, upper: string | null] {
  const zone = zoneOf(rows[index]);
  const keyOf = (row: ItemRow) => (zoneOf(row) === zone && isValidSortKey(row.sortKey) ? row.sortKey : null);
  let lower: string | null = null;
  for (let above = index - 1; above >= 0 && lower === null; above--) lower = keyOf(rows[above]);
  for (let below = index + 1; below < rows.length; below++) {
    const key = keyOf(rows[below]);
    if (key !== null && (lower === null || key > lower)) return [lower, key];
  }
  return [lower, null];
}

/** Every row whose place among the visible ones changed gets a new key, unless the user may not move it. */
export function planReorder(drop: Drop, mayReorder: (row: ItemRow) => boolean, stamp: string): Reorder {
  const rows = mergedOrder(drop);
  const oldPlace = new Map(drop.visible.map(({ id }, index) => [id, index]));
  const taken = new Set(rows.map(({ sortKey }) => sortKey));
  const changed: ItemRow[] = [];
  let place = 0;
  rows.forEach((row, index) => {
    if (!oldPlace.has(row.id) || oldPlace.get(row.id) === place++ || !mayReorder(row)) return;

    const [lower, upper] = neighbourKeys(rows, index);
    let key = keyBetween(lower, upper);
    // A row of another zone can hold that key, and would tie with this one when it changes its zone.
    while (taken.has(key)) key = keyBetween(lower, key);
    taken.add(key);
    rows[index] = { ...row, sortKey: key, sortKeyUpdatedAt: stamp };
    changed.push(rows[index]);
  });
  return { rows, changed };
}
