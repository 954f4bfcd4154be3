import type { SharedValue } from 'react-native-reanimated';

// The week strip dims the days outside the month shown, and cross-fades when that month changes. A month is one number
// here: year × 12 + month from 0. Views keep this number instead of a `Date`, which would be another day, and often
// another month, after a change of time zone.

export interface MonthFadeRecord {
  from: number;
  to: number;
  /** At 0 the days of the month `from` are undimmed, at 1 those of `to`. */
  progress: number;
}

export type MonthFade = { [Key in keyof MonthFadeRecord]: SharedValue<number> };

export function monthOfDay(dateString: string): number {
  return Number(dateString.slice(0, 4)) * 12 + Number(dateString.slice(5, 7)) - 1;
}

/** The inverse of `monthOfDate`, for code that needs a `Date`. */
export function firstOfMonth(month: number): Date {
  return new Date(Math.floor(month / 12), month % 12, 1);
}

export function monthOfDate(date: Date): number {
  return date.getFullYear() * 12 + date.getMonth();
}

/** The fade to start towards `target`; null if it is already running. A reversed fade continues from where it is. */
export function monthFadeFrom(from: number, to: number, progress: number, target: number): MonthFadeRecord | null {
  'worklet';
  if (target === to) return null;
  return { from: to, to: target, progress: target === from ? 1 - progress : 0 };
}

/** How much a day looks like one of the month shown: 1 is undimmed, 0 fully dimmed. */
export function monthShare(dayMonth: number, from: number, to: number, progress: number): number {
  'worklet';
  const before = dayMonth === from ? 1 : 0;
  const after = dayMonth === to ? 1 : 0;
  return before + (after - before) * Math.min(1, Math.max(0, progress));
}
