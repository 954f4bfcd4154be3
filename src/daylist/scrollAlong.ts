import type { Surface } from '../platform/listSurface';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { arrivalScrollShift, syncArrivalAt } from './rowArrivals';

type Rows = ReadonlyArray<{ id: string }>;

/**
 * Rows that come or go above those in view would push them away: the page scrolls along, in the same moment. Gives by how
 * far. `topInset` is what the chrome covers.
 */
export function scrollAlong(surface: Surface | null, topInset: number, before: Rows, after: Rows): number {
  const scroll = surface?.scroll();
  if (!scroll) return 0;
  const covered = topInset - scroll.top;
  const distance = arrivalScrollShift({
    ...{ before, after, rowHeight: ROW_HEIGHT, changed: syncArrivalAt()?.ids },
    ...{ offset: scroll.offset + covered, maxOffset: scroll.range + covered },
  });
  if (distance) surface?.scrollTo(scroll.offset + distance, false);
  return distance;
}
