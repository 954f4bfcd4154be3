import type { AppSettings, Task } from '../db/records';

/** A checkbox is full once its task has been carried over for this many days. */
const TRAILING_FULL_DAYS = 14;

const DAY_MS = 86400000;
const DAY_KEY = /^\d{4}-\d{2}-\d{2}$/;

// Both days are taken at noon UTC, so a change of the clocks cannot alter how many lie between them.
const noonOf = (day: string | null | undefined) =>
  day && DAY_KEY.test(day) ? Date.parse(`${day}T12:00:00Z`) : Number.NaN;

type Carried = Partial<Pick<Task, 'completed' | 'firstDueDate'>>;

/** How many days an open task has been carried over; 0 for any other row. */
export function trailingDays(task: Carried | null | undefined, todayDate: string | null | undefined): number {
  if (!task || task.completed) return 0;
  const days = Math.round((noonOf(todayDate) - noonOf(task.firstDueDate)) / DAY_MS);
  return Math.max(days || 0, 0);
}

export function trailingFraction(days: number): number {
  return Number.isFinite(days) && days > 0 ? Math.min(1, days / TRAILING_FULL_DAYS) : 0;
}

const shortNumber = (value: number) => Math.floor(value * 1000 + 0.5) / 1000;

/** A pie that grows clockwise from twelve o'clock, as vector path text. Undefined when there is nothing to draw. */
export function trailingFillPath(pie: { size: number; inset?: number; fraction: number }): string | undefined {
  const { size, inset = 0, fraction } = pie;
  const centre = size / 2;
  const radius = centre - inset;
  if (!(fraction > 0) || !(size > 0) || !(radius > 0)) return undefined;

  const path = (...parts: Array<string | number>) =>
    parts.map((part) => (typeof part === 'number' ? shortNumber(part) : part)).join(' ');
  const top = centre - radius;
  if (fraction >= 1) {
    const halfTo = (y: number) => path('A', radius, radius, '0 1 1', centre, y);
    return path('M', centre, top, halfTo(centre + radius), halfTo(top), 'Z');
  }
  const angle = fraction * 2 * Math.PI;
  const endX = centre + radius * Math.sin(angle);
  const endY = centre - radius * Math.cos(angle);
  const isLarge = fraction > 0.5 ? 1 : 0;
  return path('M', centre, centre, 'L', centre, top, 'A', radius, radius, 0, isLarge, 1, endX, endY, 'Z');
}

type MarkSettings = Partial<Pick<AppSettings, 'showTrailingDays' | 'highlightTrailing'>>;

/** The badge with the number of days also shows when only the fill of the checkbox is switched on. */
export function showsTrailingBadge(settings: MarkSettings): boolean {
  return !!(settings.showTrailingDays || settings.highlightTrailing);
}

export function showsTrailingFill(settings: MarkSettings): boolean {
  return !!settings.highlightTrailing;
}

/** Which marks for the days carried over are drawn: those that are switched on, and those that still animate out. */
export interface TrailingMarks {
  badgeOn: boolean;
  fillOn: boolean;
  badgeLeaving: boolean;
  fillLeaving: boolean;
}

export function initialTrailingMarks(badgeOn: boolean, fillOn: boolean): TrailingMarks {
  return { badgeOn: !!badgeOn, fillOn: !!fillOn, badgeLeaving: false, fillLeaving: false };
}

/** Returns the same record when nothing has changed. */
export function nextTrailingMarks(marks: TrailingMarks, badgeOn: boolean, fillOn: boolean): TrailingMarks {
  if (marks.badgeOn === badgeOn && marks.fillOn === fillOn) return marks;
  return {
    badgeOn,
    fillOn,
    badgeLeaving: !badgeOn && (marks.badgeOn || marks.badgeLeaving),
    fillLeaving: !fillOn && (marks.fillOn || marks.fillLeaving),
  };
}

export function trailingMarkLeft(marks: TrailingMarks, mark: 'badge' | 'fill'): TrailingMarks {
  const flag = mark === 'fill' ? 'fillLeaving' : 'badgeLeaving';
  return marks[flag] ? { ...marks, [flag]: false } : marks;
}
