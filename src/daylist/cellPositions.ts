import type { PositionMap } from './sortable';

// Which cell holds which row while one is dragged or goes.
// Offered to a list that draws its rows in cells, one a slot. The day list here moves each row by itself (`rowStage`).

/** The view of a row that can be dragged. It may come to show another row; its key stays. */
export interface DragRowEntry {
  key: number;
  id: string;
  /** The slot that the list has drawn it in. */
  home: number;
}

/** @offered The view in a slot, as a drag's map has the rows; one that the map does not name is at home. */
export function rowAtSlot<Entry extends DragRowEntry>(
  rows: readonly Entry[],
  positions: PositionMap,
  slot: number,
): Entry | undefined {
  'worklet';
  return rows.find(({ id, home }) => (positions[id] ?? home) === slot);
}

/** @offered */
export function rowWithId<Entry extends DragRowEntry>(rows: readonly Entry[], id: string): Entry | undefined {
  'worklet';
  return rows.find((entry) => entry.id === id);
}

/** @offered */
export function rowWithKey<Entry extends DragRowEntry>(rows: readonly Entry[], key: number): Entry | undefined {
  'worklet';
  return rows.find((entry) => entry.key === key);
}

/** @offered */
export function rowsWithoutKey<Entry extends DragRowEntry>(rows: readonly Entry[], key: number): Entry[] {
  'worklet';
  return rows.filter((entry) => entry.key !== key);
}

/** @offered With one entry for each view: an older one of the same key goes. */
export function rowsWithEntry<Entry extends DragRowEntry>(rows: readonly Entry[], entry: Entry): Entry[] {
  'worklet';
  return [...rowsWithoutKey(rows, entry.key), entry];
}

/** @offered The map without a row, and the gap that it leaves closed; the very same map when the row is not in it. */
export function positionsWithout(positions: PositionMap, removedId: string): PositionMap {
  'worklet';
  const gap = positions[removedId];
  if (gap === undefined) return positions;
  const result: PositionMap = {};
  for (const id in positions) {
    const slot = positions[id] as number;
    if (id !== removedId) result[id] = slot > gap ? slot - 1 : slot;
  }
  return result;
}
