import { fromMarkingFormat, isSameYear } from '../lib/dates';
import { DEFAULT_DATE_HEADER_FORMAT, formatDateHeader, formatMonthHeader, formatMonthYearHeader } from './dateHeaders';
import { firstOfMonth, monthOfDay } from './monthFade';

/** The text that the header shows for one month. */
export interface MonthRowText {
  /** Today's day of the month, if the text begins with it. */
  dayNumber: string | null;
  rest: string;
}

const FORMATS_WITH_NUMBER = ['monthDayCompact', 'monthDay'];

/** Today's month shows today's date. Other months show their name, with the year if that is not the current one. */
export function monthRowText(
  month: number,
  todayDate: string,
  { dateHeaderFormat, language }: { dateHeaderFormat: string; language: string },
): MonthRowText {
  const first = firstOfMonth(month);
  const today = fromMarkingFormat(todayDate);
  if (!isSameYear(first, today)) return { dayNumber: null, rest: formatMonthYearHeader(first, language) };
  if (month !== monthOfDay(todayDate)) return { dayNumber: null, rest: formatMonthHeader(first, language) };

  const format = dateHeaderFormat || DEFAULT_DATE_HEADER_FORMAT;
  const text = formatDateHeader(today, format, language);
  const dayNumber = FORMATS_WITH_NUMBER.includes(format) ? (/^\d+/.exec(text)?.[0] ?? null) : null;
  return { dayNumber, rest: text.slice(dayNumber?.length ?? 0) };
}
