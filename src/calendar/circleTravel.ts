import { Extrapolation, interpolate } from 'react-native-reanimated';
import { addMonths, daysBetween, startOfMonth, weekdayColumn, weekRowInMonth } from '../lib/dates';
import { CALENDAR_PADDING, DAY_ITEM_WIDTH, DAY_PADDING, DAY_SIZE, WINDOW_WIDTH } from '../ui/uiConstants';
import { columnX } from './cellPlace';

// The selection circle follows the day pager. The pager's translation is −d page widths on the day d days after today,
// and each week maps it to the place of its own circle.

/** Pager translations, ascending, and the circle's x at each. */
export interface CircleTravel {
  inputValues: number[];
  outputValues: number[];
}

const PARKED_RIGHT = WINDOW_WIDTH + 2 * CALENDAR_PADDING + DAY_PADDING;
// On a narrow screen a column is hardly wider than the circle, whose edge would otherwise stay visible.
const PARKED_LEFT = Math.min(3 * CALENDAR_PADDING - DAY_ITEM_WIDTH, -DAY_SIZE);

/** Given instead of the pager's translation to a covered calendar: no day is near it, so nothing there is animated. */
export const CIRCLE_NOWHERE = 1e9;

/** The day in the month of page `index` that its rows are counted from: today, or the first of another month. */
export function pageMonthOf(today: Date, index: number): Date {
  return index === 0 ? today : startOfMonth(addMonths(today, index));
}

/** Before the selection reaches a row's week, its circle waits beyond the left edge; afterwards beyond the right. */
function getInterpolationValuesForOffset(daysToFirst: number): CircleTravel {
  const columns = [7, 6, 5, 4, 3, 2, 1, 0, -1];
  return {
    inputValues: columns.map((column) => -WINDOW_WIDTH * (daysToFirst + column)),
    outputValues: [PARKED_RIGHT, ...columns.slice(1, -1).map(columnX), PARKED_LEFT],
  };
}

/** The travels of the six rows of a month page. */
export function monthTravels(today: Date, index: number, firstDayOfWeek: number): CircleTravel[] {
  const reference = pageMonthOf(today, index);
  const daysToFirst =
    daysBetween(today, reference) -
    weekdayColumn(reference.getDay(), firstDayOfWeek) -
    7 * weekRowInMonth(reference, firstDayOfWeek);
  return Array.from({ length: 6 }, (_, row) => getInterpolationValuesForOffset(daysToFirst + 7 * row));
}

/** The path of the week strip's circle: in from the week before and out into the next, in a straight line. */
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
