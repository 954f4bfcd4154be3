import {
  addMonths,
  fromMarkingFormat,
  monthPageDays,
  toMarkingFormat,
  weekdayColumn,
  weeksBetween,
} from '../lib/dates';
import type { RootState } from '../store/state';
import { DAY_SIZE } from '../ui/uiConstants';
import { columnX, rowY } from './cellPlace';

// While an item is written or edited, the calendar is dark except for a round hole over the item's day. These functions
// find the hole's place.

export interface HoleCell {
  column: number;
  /** The day's week, counted from today's week; also its page in the week pager. */
  week: number;
  /** The day's row on the month page shown; −1 when that page does not hold the day. */
  monthRow: number;
}

/** The calendar cell of a row whose edit is starting. It is known here a moment before the store knows of the edit. */
export interface HoleAhead {
  id: string;
  cell: HoleCell | null;
}

export interface CalendarShown {
  todayDate: string;
  /** The calendar's page, counted in months from today's month. */
  pageIndex?: number;
  firstDayOfTheWeek?: number;
}

export const CALENDAR_HOLE_RADIUS = DAY_SIZE / 2;
/** The hole's place when the day is out of view: above the calendar, which is then dark all over. */
export const CALENDAR_HOLE_PARKED = { x: 0, y: -4 * CALENDAR_HOLE_RADIUS };

/** The day of the item being edited, or the selected day for a new item. */
export function sessionDayOf({ app, nonPersistent }: RootState): string {
  return (nonPersistent.currentlyEditingTaskId && nonPersistent.tempTask?.dateString) || app.selectedDate;
}

export function calendarHoleCell(
  dateString: string,
  { todayDate, pageIndex = 0, firstDayOfTheWeek = 0 }: CalendarShown,
): HoleCell | null {
  const day = fromMarkingFormat(dateString);
  const today = fromMarkingFormat(todayDate);
  if (Number.isNaN(day.getTime()) || Number.isNaN(today.getTime())) return null;

  const page = monthPageDays(addMonths(today, pageIndex), firstDayOfTheWeek);
  return {
    column: weekdayColumn(day.getDay(), firstDayOfTheWeek),
    week: weeksBetween(today, day, firstDayOfTheWeek),
    monthRow: Math.floor(page.findIndex((date) => toMarkingFormat(date) === dateString) / 7),
  };
}

export function calendarHoleCellForRow(state: RootState, row: { dateString?: string | null }): HoleCell | null {
  return calendarHoleCell(row.dateString || state.app.selectedDate, {
    todayDate: state.app.todayDate,
    pageIndex: state.nonPersistent.currentPageIndex,
    firstDayOfTheWeek: state.settings.firstDayOfTheWeek,
  });
}

export function sameHoleCell(a: HoleCell | null, b: HoleCell | null): boolean {
  'worklet';
  if (a === b) return true;
  return !!a && !!b && a.column === b.column && a.week === b.week && a.monthRow === b.monthRow;
}

/** The cell for the hole: the one in `ahead` if that is for the row being edited, otherwise `cell`, from the store. */
export function calendarHoleShown(
  ahead: HoleAhead | null,
  editingId: string | null,
  cell: HoleCell | null,
): HoleCell | null {
  'worklet';
  return ahead && ahead.id === editingId ? ahead.cell : cell;
}

/** The hole's middle in the calendar area; null when the calendar does not show the cell. */
export function calendarHoleCentre(
  cell: HoleCell | null,
  collapse: number,
  foldRow: number,
  weekTranslate: number,
  pageWidth: number,
): { x: number; y: number } | null {
  'worklet';
  if (!cell) return null;
  const x = columnX(cell.column) + CALENDAR_HOLE_RADIUS;
  if (collapse >= 1) {
    const offset = cell.week * pageWidth + weekTranslate;
    return Math.abs(offset) >= pageWidth ? null : { x: x + offset, y: rowY(0) + CALENDAR_HOLE_RADIUS };
  }
  return cell.monthRow < 0 ? null : { x, y: rowY(cell.monthRow - foldRow * collapse) + CALENDAR_HOLE_RADIUS };
}
