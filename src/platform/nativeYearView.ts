import type { ComponentType } from 'react';

export interface MonthPress {
  /** 0 for January. */
  month: number;
  year: number;
  /** Where the finger was, in the window. */
  pageX: number;
  pageY: number;
}

export interface NativeYearViewProps {
  year: number;
  /** Milliseconds since the epoch. */
  todayTimestamp: number;
  highlightCurrentDay: boolean;
  highlightCurrentMonth: boolean;
  /** The colour of the titles of the year and of all months but the current one. */
  titleColor: string;
  dayTextColor: string;
  todayTextColor: string;
  todayBackgroundColor: string;
  currentMonthTextColor: string;
  /** 0 for Sunday. */
  firstDayOfWeek: number;
  /** Twelve names, January first: `monthNames` are drawn, `monthLabels` are for screen readers. */
  monthNames: readonly string[];
  monthLabels: readonly string[];
  /** The month (0 to 11) that the tab key focuses, or null for none. From there, the arrow keys reach the others. */
  tabStop: number | null;
  style: { width: number; height: number };
  onMonthPress(press: MonthPress): void;
}

/**
 * Draws a year's twelve months on a transparent background. Each must lie exactly where `gridLattice` puts it, as the
 * zoom between the year and a month starts or ends there.
 */
export type NativeYearView = ComponentType<NativeYearViewProps>;
