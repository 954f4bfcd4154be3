import type { PageProps } from '../home/InfinitePager';
import { useDayChrome } from './DayListChrome';
import { type DayListBodyOptions, useDayRows } from './dayRows';
import { useRowActions } from './rowActions';
import { useViewportTracking } from './viewport';

/** All state and handlers of a day page, for its body, the component that draws the rows. */
export function useDayListPage(page: PageProps, options: DayListBodyOptions) {
  const rows = useDayRows(page, options);
  const actions = useRowActions(rows);
  const viewport = useViewportTracking(rows);
  const chrome = useDayChrome(rows, actions, viewport);
  return { ...rows, ...actions, ...viewport, ...chrome };
}
