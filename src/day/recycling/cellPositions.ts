import type { SharedValue } from 'react-native-reanimated';
import type { PositionMap } from '../../daylist/sortable';

// Which view shows which row while a row is dragged or removed.

/** How a drag or a removal moves, hides and fades a row's view. */
export interface DragRowMotion {
  /** How far the view is from its home slot. */
  dragY: SharedValue<number>;
  /** 1 while the view is hidden because a copy of the row is shown instead. */
  lifted: SharedValue<number>;
  /** Its opacity when it is not lifted. */
  shown: SharedValue<number>;
}

/** The view of a row in the list. It may be recycled for another row, and keeps its key. */
export interface DragRowEntry extends DragRowMotion {
  key: number;
  id: string;
  /** The slot at which the list has last rendered the view. */
  home: number;
  pinned: boolean;
  draggable: boolean;
  /** Whether the view fades while its row is edited. */
  dims: boolean;
}

type PlacedView = Pick<DragRowEntry, 'key' | 'id' | 'home'>;

/** The view in a slot of the drag's position map. Rows that are missing from the map count as in their home slot. */
export function rowAtSlot<Entry extends PlacedView>(
  rows: readonly Entry[],
  positions: PositionMap,
  slot: number,
): Entry | undefined {
  'worklet';
  return rows.find(({ id, home }) => (positions[id] ?? home) === slot);
}

export function rowWithId<Entry extends PlacedView>(rows: readonly Entry[], id: string): Entry | undefined {
  'worklet';
  return rows.find((entry) => entry.id === id);
}

export function rowWithKey<Entry extends PlacedView>(rows: readonly Entry[], key: number): Entry | undefined {
  'worklet';
  return rows.find((entry) => entry.key === key);
}

export function rowsWithoutKey<Entry extends PlacedView>(rows: readonly Entry[], key: number): Entry[] {
  'worklet';
  return rows.filter((entry) => entry.key !== key);
}

/** Adds an entry. It replaces the older one with the same key, as each view has only one. */
export function rowsWithEntry<Entry extends PlacedView>(rows: readonly Entry[], entry: Entry): Entry[] {
  'worklet';
  return [...rowsWithoutKey(rows, entry.key), entry];
}

/** The map without a row, with the gap closed. Returns the same object when the row is not in it. */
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
