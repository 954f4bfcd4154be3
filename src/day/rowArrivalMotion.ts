import { ReduceMotion, type SharedValue, withSpring, withTiming } from 'react-native-reanimated';
import type { Arrival, SyncArrival } from '../daylist/rowArrivals';
import { ARRIVAL_RISE, REDUCED_FADE_MS } from '../daylist/rowMetrics';
import { SPRING_SETTLE } from '../ui/motion';

// How one cell of a list moves while rows arrive: a new row rises into its slot and fades in, those below make room.

export const FADE_SPRING = { ...SPRING_SETTLE, overshootClamping: true };

export type CellMotion = 'enter' | 'slide' | null;

/** A cell's id and top, now and at its previous layout. */
export interface CellPlace {
  prevId: string | null | undefined;
  prevTop: number | null | undefined;
  id: string | null | undefined;
  top: number | null | undefined;
  listMoving?: boolean;
  /** By how much the scroll offset was moved to keep the rows in place. */
  shift?: number;
}

/** How far the cell moved beyond the scroll's own shift; NaN when a place is not known. */
const travelOf = ({ prevTop, top, shift = 0 }: CellPlace) =>
  typeof top === 'number' && typeof prevTop === 'number' ? top - prevTop - shift : Number.NaN;

/** For an arrival of the user's own: only rows that moved by exactly one slot made room for it. */
export function cellArrival(
  cell: CellPlace & { arrival: Pick<Arrival, 'id' | 'slide'> | null; rowHeight: number },
): CellMotion {
  const { arrival, id, prevId, listMoving, rowHeight } = cell;
  if (!arrival || !id) return null;
  if (id === arrival.id) return prevId === id ? null : 'enter';
  if (!arrival.slide || listMoving || prevId !== id) return null;
  return Math.abs(travelOf(cell) - rowHeight) < 0.5 ? 'slide' : null;
}

export function cellSyncArrival(
  cell: CellPlace & { synced: Pick<SyncArrival, 'ids'> | null; entering?: boolean },
): CellMotion {
  const { synced, id, prevId, listMoving, entering } = cell;
  if (!synced || !id) return null;
  if (prevId !== id) return synced.ids.has(id) ? 'enter' : null;
  if (listMoving || entering) return null;
  return Math.abs(travelOf(cell)) >= 0.5 ? 'slide' : null;
}

export function enterSlot(offset: SharedValue<number>, fade: SharedValue<number>, reduceMotion: boolean): void {
  'worklet';
  fade.set(0);
  if (reduceMotion) {
    offset.set(0);
    // A fade is no motion, so it also plays for those who asked for less of it.
    fade.set(withTiming(1, { duration: REDUCED_FADE_MS, reduceMotion: ReduceMotion.Never }));
    return;
  }
  offset.set(ARRIVAL_RISE);
  offset.set(withSpring(0, SPRING_SETTLE));
  fade.set(withSpring(1, FADE_SPRING));
}

/** The row is first drawn where it was, then travels into its slot. */
export function slideIntoSlot(offset: SharedValue<number>, distance: number): void {
  'worklet';
  offset.set(offset.get() - distance);
  offset.set(withSpring(0, SPRING_SETTLE));
}

export function withArrivalFade<Style extends { opacity: number; transform: unknown }>(style: Style, fade: number) {
  'worklet';
  if (fade >= 1) return style;
  return { opacity: style.opacity * Math.max(0, fade), transform: style.transform };
}
