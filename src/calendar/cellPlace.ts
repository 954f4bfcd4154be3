import {
  CALENDAR_PADDING,
  DAY_ITEM_WIDTH,
  DAY_PADDING,
  ROW_HEIGHT_CAL,
  SELECTION_CIRCLE_DROP,
  WEEK_VERTICAL_MARGIN,
} from '../ui/uiConstants';

// Where a day lies in the calendar, for everything that is drawn on top of it.

/** The left edge of a column's cell, and of the selection circle over it. */
export function columnX(column: number): number {
  'worklet';
  return CALENDAR_PADDING + DAY_PADDING + column * DAY_ITEM_WIDTH;
}

/** The top of the selection circle in a row of the month page. The week strip counts as row 0. */
export function rowY(row: number): number {
  'worklet';
  return WEEK_VERTICAL_MARGIN + SELECTION_CIRCLE_DROP + row * ROW_HEIGHT_CAL;
}
