import type { ComponentType } from 'react';

export interface WheelColumn {
  key: string;
  rows: readonly string[];
  /** The index of the row in the middle. */
  index: number;
  width: number;
  fontSize: number;
  /** The space before the column, and a text drawn in it, such as a colon. */
  gap?: number;
  separator?: string;
  /** For screen readers: what the column sets, and its present value. */
  label: string;
  valueText: string;
}

export interface WheelProps {
  columns: readonly WheelColumn[];
  rowHeight: number;
  /** How many rows can be seen: an odd number. A smaller `height` cuts off the outer ones. */
  visibleRows: number;
  height?: number;
  /** A band lies behind the middle row. These are its corner radius, and how far it reaches beyond the columns. */
  bandRadius: number;
  bandPadding: number;
  bandColor: string;
  ink: string;
  /** While true, the band is filled with `activeFill`, and the text in it has the colour `activeInk`. */
  active: boolean;
  activeInk: string;
  activeFill: string;
  /** Called whenever the user's scrolling brings another row into the middle. */
  onRowPassed(): void;
  /** Called with the row in the middle when the finger lifts, and again if the column then rolls on to another one. */
  onPick(column: string, index: number): void;
}

/** Columns of values that turn under the finger and come to rest with one row of each in the middle. */
export type Wheel = ComponentType<WheelProps>;
