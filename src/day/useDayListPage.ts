import type { PageProps } from '../home/InfinitePager';
import { useDayChrome } from './DayListChrome';
import { type DayListBodyOptions, useDayRows } from './dayRows';
import { useRowActions } from './rowActions';
import { useViewportTracking } from './viewport';

/** All state and handlers that a body needs to draw a day page. */
export function useDayListPage(page: PageProps, options: DayListBodyOptions) {
  const rows = useDayRows(page, options);
  const actions = useRowActions(rows);
  const viewport = useViewportTracking(rows);
  const chrome = useDayChrome(rows, actions, viewport);
  return { ...rows, ...actions, ...viewport, ...chrome };
}
