import { useMemo } from 'react';
import { useSelector } from 'react-redux';
import { addMonths, fromMarkingFormat } from '../lib/dates';
import type { RootState } from '../store/state';

/** A date in the month that the month calendar shows, and its page, counted from today's month. */
export function useShownMonth(): { month: Date; pageIndex: number } {
  const todayDate = useSelector((state: RootState) => state.app.todayDate);
  const pageIndex = useSelector((state: RootState) => state.nonPersistent.currentPageIndex);
  const month = useMemo(() => addMonths(fromMarkingFormat(todayDate), pageIndex), [todayDate, pageIndex]);
  return { month, pageIndex };
}
