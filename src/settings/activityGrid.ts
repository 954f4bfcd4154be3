import { fromMarkingFormat } from '../lib/dates';
import type { DayCount } from './userStats';

export const CELL_GAP = 3;
/** Twelve full weeks and the current one. */
const COLUMNS = 13;
/** The width taken up by margins, the card's padding and the gaps between cells. */
const ROOM_BESIDE = 100;
const LEAST_CELL = 8;
const ALPHAS = [0.28, 0.5, 0.74, 1];

/** Weeks from Sunday to Saturday, oldest first. The first week begins with nulls for the days before `days`. */
export function activityColumns(days: readonly DayCount[]): Array<Array<DayCount | null>> {
  if (!days.length) return [];
  const before = fromMarkingFormat(days[0].date).getDay() || 0;
  const cells = [...Array<null>(before).fill(null), ...days];
  return Array.from({ length: Math.ceil(cells.length / 7) }, (_, week) => cells.slice(week * 7, week * 7 + 7));
}

/** The size of a cell with which all columns fit into the page. */
export const cellSide = (pageWidth: number): number =>
  Math.max(LEAST_CELL, Math.floor((pageWidth - ROOM_BESIDE) / COLUMNS));

/** The opacity of a day's colour, relative to the busiest day; 0 for a day without activity. */
export function activityAlpha(count: number, max: number): number {
  if (!(count > 0)) return 0;
  const level = max <= 1 ? ALPHAS.length : Math.min(ALPHAS.length, Math.ceil((count / max) * ALPHAS.length));
  return ALPHAS[level - 1];
}
