import { fromMarkingFormat } from '../lib/dates';
import type { DayCount } from './userStats';

export const CELL_GAP = 3;
/** Twelve weeks and the one begun. */
const COLUMNS = 13;
/** Margins, the card's padding and the gaps. */
const ROOM_BESIDE = 100;
const LEAST_CELL = 8;
const ALPHAS = [0.28, 0.5, 0.74, 1];

/** Weeks from Sunday to Saturday, oldest first; null stands for the days before the first one. */
export function activityColumns(days: readonly DayCount[]): Array<Array<DayCount | null>> {
  if (!days.length) return [];
  const before = fromMarkingFormat(days[0].date).getDay() || 0;
  const cells = [...Array<null>(before).fill(null), ...days];
  return Array.from({ length: Math.ceil(cells.length / 7) }, (_, week) => cells.slice(week * 7, week * 7 + 7));
}

/** The side of a cell with which all columns fit into the page. */
export const cellSide = (pageWidth: number): number =>
  Math.max(LEAST_CELL, Math.floor((pageWidth - ROOM_BESIDE) / COLUMNS));

/** How strongly a day is coloured beside the busiest one; 0 for a day without anything. */
export function activityAlpha(count: number, max: number): number {
  if (!(count > 0)) return 0;
  const level = max <= 1 ? ALPHAS.length : Math.min(ALPHAS.length, Math.ceil((count / max) * ALPHAS.length));
  return ALPHAS[level - 1];
}
