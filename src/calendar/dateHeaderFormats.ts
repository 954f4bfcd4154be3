const WEEKDAY_LONG = { weekday: 'long', month: 'long', day: 'numeric' } as const;

/** In the order in which the settings offer them. */
const FORMATS: Record<string, Intl.DateTimeFormatOptions[]> = {
  // Two texts joined: so the number always stands first, and the month takes the form that it has alone.
  monthDayCompact: [{ day: 'numeric' }, { month: 'long' }],
  weekdayLong: [WEEKDAY_LONG],
  monthDay: [{ month: 'long', day: 'numeric' }],
  weekdayShort: [{ weekday: 'short', month: 'long', day: 'numeric' }],
  weekdayLongYear: [{ ...WEEKDAY_LONG, year: 'numeric' }],
  monthDayYear: [{ month: 'long', day: 'numeric', year: 'numeric' }],
};

export const DATE_HEADER_FORMATS = Object.keys(FORMATS);
export const DEFAULT_DATE_HEADER_FORMAT = 'monthDayCompact';

// Without a locale the texts are in the device's own.
const textOf = (date: Date, options: Intl.DateTimeFormatOptions, locale?: string | null) =>
  new Intl.DateTimeFormat(locale || undefined, options).format(date);

/** An unknown format reads as "weekdayLong". */
export function formatDateHeader(date: Date, format: string | null | undefined, locale?: string | null): string {
  const parts = Object.hasOwn(FORMATS, format ?? '') ? FORMATS[format!] : FORMATS.weekdayLong;
  return parts.map((options) => textOf(date, options, locale)).join(' ');
}

export function formatMonthHeader(date: Date, locale?: string | null): string {
  return textOf(date, { month: 'long' }, locale);
}

export function formatMonthYearHeader(date: Date, locale?: string | null): string {
  return textOf(date, { month: 'long', year: 'numeric' }, locale);
}
