import type { SharedValue } from 'react-native-reanimated';

// The week strip dims the days outside the month shown. When that month changes, the looks cross-fade. Months are
// counted through: year × 12 + month from 0. Views keep them so, and never as dates: a date stands for another day, and
// often for another month, as soon as the phone is in another time zone.

export interface MonthFadeRecord {
  from: number;
  to: number;
  /** 0 shows the days of `from` as days of the month, 1 those of `to`. */
  progress: number;
}

export type MonthFade = { [Key in keyof MonthFadeRecord]: SharedValue<number> };

export function monthOfDay(dateString: string): number {
  return Number(dateString.slice(0, 4)) * 12 + Number(dateString.slice(5, 7)) - 1;
}

/** The other way round, for what needs a date. */
export function firstOfMonth(month: number): Date {
  return new Date(Math.floor(month / 12), month % 12, 1);
}

export function monthOfDate(date: Date): number {
  return date.getFullYear() * 12 + date.getMonth();
}

/** The fade towards `target`, or null when it is under way already. Turned back half-way, it goes on from where it stands. */
export function monthFadeFrom(from: number, to: number, progress: number, target: number): MonthFadeRecord | null {
  'worklet';
  if (target === to) return null;
  return { from: to, to: target, progress: target === from ? 1 - progress : 0 };
}

/** How much a day looks like one of the month shown, 0 to 1. */
export function monthShare(dayMonth: number, from: number, to: number, progress: number): number {
  'worklet';
  const before = dayMonth === from ? 1 : 0;
  const after = dayMonth === to ? 1 : 0;
  return before + (after - before) * Math.min(1, Math.max(0, progress));
}
