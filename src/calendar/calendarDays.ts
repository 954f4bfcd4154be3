import { useDeferredValue } from 'react';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { createDayDotsSelector, type DayDot } from './dayDotsSelector';

const selectDots = createDayDotsSelector();

type Dots = DayDot[] | undefined;

const sameDots = (a: readonly Dots[], b: readonly Dots[]) =>
  a.length === b.length && a.every((dots, index) => dots === b[index]);

/**
 * What the store has to say of a page's days: the dots of each, and which one is selected. The page asks for all of
 * them at once, since every change of the store is checked by all pages that were ever shown.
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
  // A turned page goes first.
  return { dots, selectedDate: useDeferredValue(selectedDate) };
}
