import { Extrapolation, interpolate } from 'react-native-reanimated';
import { addMonths, daysBetween, startOfMonth, weekdayColumn, weekRowInMonth } from '../lib/dates';
import { CALENDAR_PADDING, DAY_ITEM_WIDTH, DAY_PADDING, DAY_SIZE, WINDOW_WIDTH } from '../ui/uiConstants';
import { columnX } from './cellPlace';

// The selection circle follows the day pager, whose `translateX` is 0 for today, −1 page width for tomorrow, and so on.
// Each week maps that to the place of its own circle.

/** Values of the day pager's `translateX`, ascending, and the selection circle's x at each of them. */
export interface CircleTravel {
  inputValues: number[];
  outputValues: number[];
}

const PARKED_RIGHT = WINDOW_WIDTH + 2 * CALENDAR_PADDING + DAY_PADDING;
// The circle waits beyond the left edge by at least its own width. Otherwise part of it would be in view where columns
// are narrow.
const PARKED_LEFT = Math.min(3 * CALENDAR_PADDING - DAY_ITEM_WIDTH, -DAY_SIZE);

/**
 * Replaces the day pager's `translateX` in a hidden calendar. The selection circle is then near none of the calendar's
 * days, so no day is animated.
 */
export const CIRCLE_NOWHERE = 1e9;

/** A date in the month that page `index` shows: today on today's page, on others the first of the month. */
export function pageMonthOf(today: Date, index: number): Date {
  return index === 0 ? today : startOfMonth(addMonths(today, index));
}

/**
 * Each week's row has a circle of its own. It waits beyond the left edge until the selection enters that week, and
 * beyond the right edge once the selection has moved on to a later week.
 */
function getInterpolationValuesForOffset(daysToFirst: number): CircleTravel {
  const columns = [7, 6, 5, 4, 3, 2, 1, 0, -1];
  return {
    inputValues: columns.map((column) => -WINDOW_WIDTH * (daysToFirst + column)),
    outputValues: [PARKED_RIGHT, ...columns.slice(1, -1).map(columnX), PARKED_LEFT],
  };
}

/** How the selection circle moves through each of the six weeks of a month page. */
export function monthTravels(today: Date, index: number, firstDayOfWeek: number): CircleTravel[] {
  const reference = pageMonthOf(today, index);
  const daysToFirst =
    daysBetween(today, reference) -
    weekdayColumn(reference.getDay(), firstDayOfWeek) -
    7 * weekRowInMonth(reference, firstDayOfWeek);
  return Array.from({ length: 6 }, (_, row) => getInterpolationValuesForOffset(daysToFirst + 7 * row));
}

/** How the selection circle crosses a week of the week strip: in a straight line from the week before into the next. */
export function weekTravel(daysToFirst: number): CircleTravel {
  const columns = Array.from({ length: 21 }, (_, index) => 13 - index);
  return {
    inputValues: columns.map((column) => -WINDOW_WIDTH * (daysToFirst + column)),
    outputValues: columns.map(columnX),
  };
}

export function circleX(translate: number, { inputValues, outputValues }: CircleTravel): number {
  'worklet';
  return interpolate(translate, inputValues, outputValues, Extrapolation.CLAMP);
}
