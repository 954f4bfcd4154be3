import { type SharedValue, withSpring } from 'react-native-reanimated';
import type { Arrival, SyncArrival } from '../../daylist/rowArrivals';
import { SPRING_SETTLE } from '../../ui/motion';

// How a cell moves while rows arrive: a new row rises into its slot, those below make room.

/** A cell's id and top, now and at its previous layout. */
interface CellPlace {
  prevId: string | null | undefined;
  prevTop: number | null | undefined;
  id: string | null | undefined;
  top: number | null | undefined;
  /** Whether rows are moving for another reason, such as a drag. */
  listMoving?: boolean;
  /** How far the page was scrolled, in points, so that visible rows stayed put when rows above them came or went. */
  shift?: number;
}

/** How far the cell has moved on the screen, without the page's own scroll; NaN if one of its places is not known. */
const travelOf = ({ prevTop, top, shift = 0 }: CellPlace) =>
  typeof top === 'number' && typeof prevTop === 'number' ? top - prevTop - shift : Number.NaN;

/** The cell's animation when the user adds a row. Only rows that moved by exactly one slot slide to make room. */
export function cellArrival(
  cell: CellPlace & { arrival: Pick<Arrival, 'id' | 'slide'> | null; rowHeight: number },
): 'enter' | 'slide' | null {
  const { arrival, id, prevId, listMoving, rowHeight } = cell;
  if (!arrival || !id) return null;
  if (id === arrival.id) return prevId === id ? null : 'enter';
  if (!arrival.slide || listMoving || prevId !== id) return null;
  return Math.abs(travelOf(cell) - rowHeight) < 0.5 ? 'slide' : null;
}

/** The cell's animation after a sync: new rows enter, and every row that moved slides. */
export function cellSyncArrival(
  cell: CellPlace & { synced: Pick<SyncArrival, 'ids'> | null; entering?: boolean },
): 'enter' | 'slide' | null {
  const { synced, id, prevId, listMoving, entering } = cell;
  if (!synced || !id) return null;
  if (prevId !== id) return synced.ids.has(id) ? 'enter' : null;
  if (listMoving || entering) return null;
  return Math.abs(travelOf(cell)) >= 0.5 ? 'slide' : null;
}

/** A FLIP animation: the row is first drawn where it was, then travels into its slot. */
export function slideIntoSlot(offset: SharedValue<number>, distance: number): void {
  'worklet';
  offset.set(offset.get() - distance);
  offset.set(withSpring(0, SPRING_SETTLE));
}

/** The style of a cell that may still be fading in. */
export function withArrivalFade<Style extends { opacity: number }>(style: Style, fade: number): Style {
  'worklet';
  if (fade >= 1) return style;
  return { ...style, opacity: style.opacity * Math.max(0, fade) };
}
