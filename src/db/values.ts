import { getCurrentDateTimeString, getTodayString } from '../lib/dates';

// Rules for stored values that several readers and writers share.

/**
 * A timestamp that loses against all others. It marks changes by the app itself, and rows that the service's version is
 * to replace.
 */
export const LONG_AGO = '1970-01-01T00:00:00.000Z';

/**
 * How a timestamp must begin. Other texts are refused, since JavaScript engines parse them differently, and some find a
 * date in nearly any text.
 */
const STARTS_WITH_DATE = /^([+-]\d{2})?\d{4}-\d{2}/;
/**
 * The longest text that is read as a timestamp. Some engines ignore a remark in brackets after the time, so without a
 * limit a text of any length could pass.
 */
const LONGEST_TIME = 40;
const HAS_ZONE = /z|[+-]\d{2}:?\d{2}$/i;

/** Epoch milliseconds of timestamp text; a time without a zone is in UTC. NaN when there is none to read. */
export function parseUtcMillis(value: unknown): number {
  if (!value) return Number.NaN;
  if (typeof value === 'number') return value;
  const text = String(value);
  if (text.length > LONGEST_TIME || !STARTS_WITH_DATE.test(text)) return Number.NaN;
  return Date.parse(HAS_ZONE.test(text) ? text : `${text.replace(' ', 'T')}Z`);
}

/** Timestamp text, or null for none. A value that cannot be read comes back as it is. */
export function toIsoUtc(value: unknown): string | null {
  if (!value) return null;
  const date = new Date(parseUtcMillis(value));
  return Number.isNaN(date.getTime()) ? (value as string) : date.toISOString();
}

const LAST_INSTANT = 8.64e15;

/**
 * The timestamp for changing a value that was last changed at `before`: `now`, or right after `before` if this phone's
 * clock is behind. The later timestamp wins everywhere, so with an earlier one the next sync would undo the change.
 */
export function stampAfter(before: unknown, now = getCurrentDateTimeString()): string {
  const earlier = parseUtcMillis(before);
  return earlier > Date.parse(now) ? new Date(Math.min(earlier + 1, LAST_INSTANT)).toISOString() : now;
}

/** `own` if it is later than the service's timestamp, otherwise the instant right after the service's. */
export function stampPast(remote: unknown, own: string): string {
  const earlier = parseUtcMillis(remote);
  return earlier >= parseUtcMillis(own) ? new Date(Math.min(earlier + 1, LAST_INSTANT)).toISOString() : own;
}

/**
 * If both timestamps are equal, the service's value wins, since all devices get the same one. It also wins if a
 * timestamp is unreadable.
 */
export function remoteFieldWins(remoteStamp: unknown, localStamp: unknown): boolean {
  if (!localStamp) return true;
  if (!remoteStamp) return false;
  return !(parseUtcMillis(remoteStamp) < parseUtcMillis(localStamp));
}

const DEFAULT_LIST_COLOR = '#7BA5FF';

/** Other clients send the colours of their palette in OKLCH notation, which this client cannot draw. */
const HEX_BY_OKLCH: Record<string, string> = {
  'oklch(67% 0.22 25)': '#FF484A',
  'oklch(76% 0.17 65)': '#F99603',
  'oklch(86% 0.18 90)': '#FFCA00',
  'oklch(82% 0.19 115)': '#C1D100',
  'oklch(76% 0.21 135)': '#71CC24',
  'oklch(68% 0.21 150)': '#00BA49',
  'oklch(74% 0.16 175)': '#00CAA5',
  'oklch(70% 0.14 200)': '#00B7C1',
  'oklch(62% 0.22 250)': '#0086FF',
  'oklch(58% 0.22 275)': '#5B62F9',
  'oklch(60% 0.25 295)': '#914DFF',
  'oklch(68% 0.24 350)': '#FB40AD',
};

export function sanitizeListColor<Value>(value: Value): Value | string {
  if (typeof value !== 'string') return value;
  const text = value.trim().toLowerCase();
  if (!text.startsWith('oklch')) return value;
  return HEX_BY_OKLCH[text.replace(/\s+/g, ' ')] ?? DEFAULT_LIST_COLOR;
}

/**
 * The first due day of a task that has none yet: its planned day if that is in the future or before the day of its
 * creation, otherwise the day of its creation. The app shows how many days an open task was carried over since then.
 */
export function seedFirstDueDate(dateString: unknown, createdDate: unknown): string | null {
  const dueDay = typeof dateString === 'string' && dateString ? dateString : null;
  const createdDay = typeof createdDate === 'string' && createdDate ? createdDate.slice(0, 10) : null;
  if (!createdDay || !dueDay) return dueDay ?? createdDay;
  return dueDay > getTodayString() || dueDay < createdDay ? dueDay : createdDay;
}
