// Calendar days. A day key, such as "2026-01-04", names a day in the device's time zone. A `Date` stands for the local
// day on which it falls.

/** The current instant as timestamp text: ISO 8601 in UTC with milliseconds and "Z". */
export function getCurrentDateTimeString(): string {
  return new Date().toISOString();
}

const DAY_MS = 24 * 60 * 60 * 1000;
const DAY_KEY = /^(\d{4})-(\d{2})-(\d{2})$/;
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The day key of the local day on which a date falls. */
export function toMarkingFormat(date: Date): string {
  return `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** The local midnight that starts the day; an invalid date when the key names no day. */
export function fromMarkingFormat(dateString: string): Date {
  const [, year, month, day] = DAY_KEY.exec(dateString)?.map(Number) ?? [];
  const date = new Date(year, month - 1, day);
  return date.getMonth() === month - 1 ? date : new Date(Number.NaN);
}

/** Whether a value names a calendar day. Days that come from other devices and other people can be invalid. */
export function isDayKey(value: unknown): value is string {
  // `new Date` takes the years 0 to 99 for 1900 to 1999, so the key has to come back unchanged.
  return typeof value === 'string' && DAY_KEY.test(value) && toMarkingFormat(fromMarkingFormat(value)) === value;
}

/** Today's day key, read from the device clock at each use. */
export function getTodayString(): string {
  return toMarkingFormat(new Date());
}

/** The day key `days` days later, earlier when negative. */
export function generateDay(dateString: string, days: number): string {
  return toMarkingFormat(addDays(fromMarkingFormat(dateString), days));
}

/** The date `days` days later, at the same time of day, even if the clocks are changed in between. */
export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(date.getDate() + days);
  return moved;
}

/** A day of the month that the target month lacks falls back to the month's last day. */
export function addMonths(date: Date, months: number): Date {
  const moved = new Date(date);
  moved.setDate(1);
  moved.setMonth(date.getMonth() + months);
  const lastDay = new Date(moved.getFullYear(), moved.getMonth() + 1, 0).getDate();
  moved.setDate(Math.min(date.getDate(), lastDay));
  return moved;
}

/** Whole calendar days from the first date to the second, negative when the second is earlier. */
export function daysBetween(from: Date, to: Date): number {
  return (utcDay(to) - utcDay(from)) / DAY_MS;
}

/** Whole calendar days from the first day key to the second, negative when the second is earlier. */
export function daysFrom(from: string, to: string): number {
  return daysBetween(fromMarkingFormat(from), fromMarkingFormat(to));
}

/**
 * A date's local day as midnight in UTC. All days in UTC have 24 hours, so they can be counted. And a cached `Intl`
 * format in UTC still writes the right day after the phone has changed its time zone.
 */
export const utcDay = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate());

/** Calendar months from the month of the first date to that of the second. */
export function monthsBetween(from: Date, to: Date): number {
  return (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();
}

export function isSameYear(a: Date, b: Date): boolean {
  return a.getFullYear() === b.getFullYear();
}

export function startOfMonth(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), 1);
}

/** The column, 0 to 6, of a weekday in a week that begins on `firstDayOfWeek`. Both parameters are 0 for Sunday. */
export function weekdayColumn(weekday: number, firstDayOfWeek: number): number {
  return (weekday - firstDayOfWeek + 7) % 7;
}

export function startOfWeek(date: Date, firstDayOfWeek: number): Date {
  return addDays(date, -weekdayColumn(date.getDay(), firstDayOfWeek));
}

/** Whole weeks from the week of the first date to that of the second. */
export function weeksBetween(from: Date, to: Date, firstDayOfWeek: number): number {
  return daysBetween(startOfWeek(from, firstDayOfWeek), startOfWeek(to, firstDayOfWeek)) / 7;
}

/** The row, from 0, that a date takes on the calendar page of its own month. */
export function weekRowInMonth(date: Date, firstDayOfWeek: number): number {
  return weeksBetween(startOfMonth(date), date, firstDayOfWeek);
}

/** The days of the whole weeks that cover the month of `date`: four to six rows of seven. */
export function monthPageDays(date: Date, firstDayOfWeek: number): Date[] {
  const first = startOfWeek(startOfMonth(date), firstDayOfWeek);
  const lastOfMonth = addDays(startOfMonth(addMonths(date, 1)), -1);
  const count = (weeksBetween(first, lastOfMonth, firstDayOfWeek) + 1) * 7;
  return Array.from({ length: count }, (_, index) => addDays(first, index));
}

let language = 'en';

/**
 * Sets the language of day and month names. If the device does not support it, the device's default language is used.
 */
export function setDateLocale(code: string): void {
  language = code;
}

/** Memoizes `write` for each language, since it takes long to create an `Intl` format. */
function byLanguage<Written>(write: (locale: string) => Written): (code?: string) => Written {
  const written = new Map<string, Written>();
  return (code = language) => {
    const found = written.get(code) ?? write(readableLocale(code));
    written.set(code, found);
    return found;
  };
}

function weekdaysAs(weekday: 'long' | 'short') {
  return byLanguage((locale) => {
    const format = new Intl.DateTimeFormat(locale, { weekday });
    // 4 January 2026 is a Sunday.
    return Array.from({ length: 7 }, (_, day) => format.format(new Date(2026, 0, 4 + day)));
  });
}

const weekdays = weekdaysAs('long');
const shortWeekdays = weekdaysAs('short');
const months = byLanguage((locale) => {
  const format = new Intl.DateTimeFormat(locale, { month: 'long' });
  return Array.from({ length: 12 }, (_, month) => format.format(new Date(2026, month, 1)));
});
const monthDay = byLanguage((locale) => {
  // Lithuanian writes a short month in digits, and "12-20" reads like a score.
  const hasShortMonths = !/^\d/.test(new Intl.DateTimeFormat(locale, { month: 'short' }).format());
  const month = hasShortMonths ? 'short' : 'long';
  return new Intl.DateTimeFormat(locale, { month, day: 'numeric', timeZone: 'UTC' });
});

/**
 * The language setting may come from another device. An invalid language tag is replaced by English, so that the app
 * can still start.
 */
function readableLocale(code: string): string {
  try {
    return Intl.getCanonicalLocales(code)[0] ?? 'en';
  } catch {
    return 'en';
  }
}

/** The full name of a date's weekday, or of a weekday number from 0 for Sunday. */
export function getWeekdayName(day: Date | number): string {
  return weekdays()[typeof day === 'number' ? day : day.getDay()];
}

/** The abbreviated name of a weekday number, 0 for Sunday. */
export function getWeekDayAbbr(weekday: number): string {
  return shortWeekdays()[weekday];
}

/** The seven abbreviated names in the order of a week that begins on `firstDayOfWeek`. */
export function getWeekDayAbbrs(firstDayOfWeek: number): string[] {
  return shortWeekdays().map((_, column, names) => names[(firstDayOfWeek + column) % 7]);
}

/** The month's name, in the form for use without a day. */
export function getMonthName(date: Date): string {
  return months()[date.getMonth()];
}

/** The names of all months, beginning with January. */
export function getMonthNames(): string[] {
  return months();
}

/** The local day of an instant in milliseconds, without the year: "Dec 20", "gruodžio 20 d.". */
export function formatShortMonthDay(instant: number, code?: string): string {
  return monthDay(code).format(utcDay(new Date(instant)));
}
