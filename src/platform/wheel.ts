import type { ComponentType } from 'react';

export interface WheelColumn {
  key: string;
  rows: readonly string[];
  /** The index of the row in the middle. */
  index: number;
  width: number;
  fontSize: number;
  /** The space before the column, and a text to draw in it. */
  gap?: number;
  separator?: string;
  /** A screen reader says what the column sets, and to what. */
  label: string;
  valueText: string;
}

export interface WheelProps {
  columns: readonly WheelColumn[];
  rowHeight: number;
  /** An odd number of whole rows; a smaller `height` cuts off the outer ones. */
  visibleRows: number;
  height?: number;
  /** The band lies behind the row in the middle: its corner radius, and how far it reaches beyond the columns. */
  bandRadius: number;
  bandPadding: number;
  bandColor: string;
  ink: string;
  /** While active, the band is filled with `activeFill`, and the text in it has the colour `activeInk`. */
  active: boolean;
  activeInk: string;
  activeFill: string;
  /** Called when another row comes into the middle under the finger. */
  onRowPassed(): void;
  /** Called when the finger lifts from a row, or a column comes to rest on another one. */
  onPick(column: string, index: number): void;
}

/** Columns of values that turn under the finger and come to rest with one row of each in the middle. */
export type Wheel = ComponentType<WheelProps>;
