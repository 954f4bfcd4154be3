import { utcDay } from '../lib/dates';

const WEEKDAY_LONG = { weekday: 'long', month: 'long', day: 'numeric' } as const;

/** The header's date formats, in the order in which the settings offer them. */
const FORMATS: Record<string, Intl.DateTimeFormatOptions[]> = {
  // Two texts joined, so that the number always comes first and the month's name is in its standalone form.
  monthDayCompact: [{ day: 'numeric' }, { month: 'long' }],
  weekdayLong: [WEEKDAY_LONG],
  monthDay: [{ month: 'long', day: 'numeric' }],
  weekdayShort: [{ weekday: 'short', month: 'long', day: 'numeric' }],
  weekdayLongYear: [{ ...WEEKDAY_LONG, year: 'numeric' }],
  monthDayYear: [{ month: 'long', day: 'numeric', year: 'numeric' }],
};

export const DATE_HEADER_FORMATS = Object.keys(FORMATS);
export const DEFAULT_DATE_HEADER_FORMAT = 'monthDayCompact';

// Cached, since making a formatter takes longer than all the rest of the header.
const formatters = new Map<string, Intl.DateTimeFormat>();

function textOf(date: Date, options: Intl.DateTimeFormatOptions, locale: string): string {
  const key = JSON.stringify([locale, options]);
  const formatter = formatters.get(key) ?? new Intl.DateTimeFormat(locale, { ...options, timeZone: 'UTC' });
  formatters.set(key, formatter);
  return formatter.format(utcDay(date));
}

/** An unknown format falls back to "weekdayLong". */
export function formatDateHeader(date: Date, format: string | null | undefined, locale: string): string {
  const parts = Object.hasOwn(FORMATS, format ?? '') ? FORMATS[format!] : FORMATS.weekdayLong;
  return parts.map((options) => textOf(date, options, locale)).join(' ');
}

export function formatMonthHeader(date: Date, locale: string): string {
  return textOf(date, { month: 'long' }, locale);
}

export function formatMonthYearHeader(date: Date, locale: string): string {
  return textOf(date, { month: 'long', year: 'numeric' }, locale);
}
