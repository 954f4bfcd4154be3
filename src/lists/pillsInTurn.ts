import { useDeferredValue } from 'react';
import type { List } from '../db/records';

/** How many pills are rendered at first. The widest phone shows fewer. */
const AT_ONCE = 12;

/**
 * The lists whose pills are mounted. When many lists come at once, as at startup or a first sign-in, the visible pills
 * render with the day's rows and the others right after them. `activeIndex` is the pill that the bar opens at.
 */
export function usePillsInTurn(lists: readonly List[], activeIndex: number): readonly List[] {
  const settled = useDeferredValue(lists.length, 0);
  const drawn = Math.max(settled, activeIndex) + AT_ONCE;
  return lists.length > drawn ? lists.slice(0, drawn) : lists;
}
