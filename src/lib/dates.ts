/** The current instant as timestamp text: ISO 8601 in UTC with milliseconds and "Z". */
export function getCurrentDateTimeString(): string {
  return new Date().toISOString();
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The day key of a moment's local calendar day. */
export function dayKeyOf(date: Date): string {
  return `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** Today's day key, read from the device clock at each use. */
export function getTodayString(): string {
  return dayKeyOf(new Date());
}
