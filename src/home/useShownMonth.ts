import { useSelector } from 'react-redux';
import { monthOfDay } from '../calendar/monthFade';
import type { RootState } from '../store/state';

/** The month that the month calendar shows, as year × 12 + month, and its page index, which is 0 for today's month. */
export function useShownMonth(): { month: number; pageIndex: number } {
  const todayDate = useSelector((state: RootState) => state.app.todayDate);
  const pageIndex = useSelector((state: RootState) => state.nonPersistent.currentPageIndex);
  return { month: monthOfDay(todayDate) + pageIndex, pageIndex };
}
