import { useDeferredValue } from 'react';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { createDayDotsSelector, type DayDot } from './dayDotsSelector';

const selectDots = createDayDotsSelector();

type Dots = DayDot[] | undefined;

const sameDots = (a: readonly Dots[], b: readonly Dots[]) =>
  a.length === b.length && a.every((dots, index) => dots === b[index]);

/**
 * The dots of each day on a page, and which of the days is selected. A single selector covers the whole page, since
 * each selector runs at every change of the store.
 */
export function useCalendarDays(days: readonly string[]): { dots: readonly Dots[]; selectedDate: string | null } {
  const dots = useSelector(
    ({ tasks, lists, app }: RootState) =>
      days.map((day) => {
        const dayTasks = tasks.tasks[day];
        return dayTasks?.length ? selectDots(day, dayTasks, lists.lists, app.todayDate) : undefined;
      }),
    sameDots,
  );
  const selectedDate = useSelector(({ app }: RootState) => (days.includes(app.selectedDate) ? app.selectedDate : null));
  // The selected day is deferred, so that a turned page is drawn first.
  return { dots, selectedDate: useDeferredValue(selectedDate) };
}
