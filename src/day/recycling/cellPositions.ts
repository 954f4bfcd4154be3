import type { SharedValue } from 'react-native-reanimated';
import type { PositionMap } from '../../daylist/sortable';

// Which view shows which row while a row is dragged or removed.

/** How a drag or a removal moves, hides and fades a row's view. */
export interface DragRowMotion {
  /** Distance of the view from its home slot in points, positive downwards. */
  dragY: SharedValue<number>;
  /** 1 while the view is hidden because a copy of the row is shown instead. */
  lifted: SharedValue<number>;
  /** The view's opacity while `lifted` is 0. */
  shown: SharedValue<number>;
}

/** The view of a row in the list. `key` identifies the view, and stays the same if the view gets another row. */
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

/**
 * The view of the row that a drag has moved to this slot. A row that is missing from `positions` is in its home slot.
 */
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

/** Removes a row from a position map and moves the rows below it up. Returns the same map if it lacks the row. */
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
