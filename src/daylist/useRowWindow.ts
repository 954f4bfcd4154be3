import { startTransition, useEffect, useRef, useState } from 'react';
import { whenStill } from '../lib/idle';
import type { SurfaceScroll } from '../platform/listSurface';
import { FIRST_ROWS, type RowRange, sameRange, visibleRange, windowAround } from './rowWindow';

/** Rows out of view are rendered once the page has rested for this long, or as soon as it is scrolled. */
const REST_MS = 600;
/** How many rows the last day page showed when it was swiped in. The next page first renders as many. */
let rowsInView = FIRST_ROWS;

export interface WindowedList {
  scroll(): SurfaceScroll | null;
  rowCount(): number;
}

/** Virtualizes a list. Returns the slots to render, and a function to call when the page was scrolled or laid out. */
export function useRowWindow(
  list: WindowedList,
  active: boolean,
  onVisibleRange: (range: RowRange) => void,
): [drawnRange: RowRange, followScroll: () => void] {
  const [drawnRange, setDrawnRange] = useState(rowsInView);
  const shown = useRef<RowRange | null>(null);
  const isActive = useRef(active);
  const hasMargin = useRef(false);
  const [followScroll] = useState(() => () => {
    const scroll = list.scroll();
    if (!scroll) return;
    hasMargin.current ||= scroll.offset > 0;
    const isScrollable = isActive.current && hasMargin.current;
    const around = windowAround(scroll, isScrollable);
    if (!isScrollable && !scroll.offset) rowsInView = around;
    setDrawnRange((current) => (sameRange(current, around) ? current : around));

    const visible = visibleRange(scroll, list.rowCount());
    if (shown.current && sameRange(shown.current, visible)) return;
    shown.current = visible;
    onVisibleRange(visible);
  });
  useEffect(() => {
    isActive.current = active;
    if (!active) return;
    const drawMargin = () => {
      hasMargin.current = true;
      startTransition(followScroll);
    };
    const callOff = whenStill(drawMargin, { after: REST_MS });
    return () => {
      callOff();
      hasMargin.current = false;
    };
  }, [active, followScroll]);
  return [drawnRange, followScroll];
}
