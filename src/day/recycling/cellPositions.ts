import type { SharedValue } from 'react-native-reanimated';
import type { PositionMap } from '../../daylist/sortable';

// Which view holds which row while one is dragged or goes.

/** How a drag or a removal moves, hides and fades a row's view. */
export interface DragRowMotion {
  /** How far the view is from its home slot. */
  dragY: SharedValue<number>;
  /** 1 while a copy stands for the view, which is then hidden. */
  lifted: SharedValue<number>;
  /** Its opacity when it is not lifted. */
  shown: SharedValue<number>;
}

/** The view of a row of a list. It may come to show another row; its key stays. */
export interface DragRowEntry extends DragRowMotion {
  key: number;
  id: string;
  /** The slot that the list has drawn it in. */
  home: number;
  pinned: boolean;
  draggable: boolean;
  /** It grows faint while its row is edited. */
  dims: boolean;
}

type PlacedView = Pick<DragRowEntry, 'key' | 'id' | 'home'>;

/** The view in a slot, as a drag's map has the rows; one that the map does not name is at home. */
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

/** With one entry for each view: an older one of the same key goes. */
export function rowsWithEntry<Entry extends PlacedView>(rows: readonly Entry[], entry: Entry): Entry[] {
  'worklet';
  return [...rowsWithoutKey(rows, entry.key), entry];
}

/** The map without a row, and the gap that it leaves closed; the very same map when the row is not in it. */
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
