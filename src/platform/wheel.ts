import type { ComponentType } from 'react';

export interface WheelColumn {
  key: string;
  rows: readonly string[];
  /** The row in the middle. */
  index: number;
  width: number;
  fontSize: number;
  /** The room before the column, and a text to stand in it. */
  gap?: number;
  separator?: string;
  /** What a screen reader says the column sets, and to what. */
  label: string;
  valueText: string;
}

export interface WheelProps {
  columns: readonly WheelColumn[];
  rowHeight: number;
  /** An odd number of whole rows; a lesser `height` cuts the outer ones. */
  visibleRows: number;
  height?: number;
  /** The band's corners, and its reach beyond the columns. */
  bandRadius: number;
  bandPadding: number;
  bandColor: string;
  ink: string;
  /** While active, the band has another fill, and what shows in it another ink. */
  active: boolean;
  activeInk: string;
  activeFill: string;
  /** Another row came into the middle under the finger. */
  onRowPassed(): void;
  /** The finger let go of a row, or a column came to rest on another one. */
  onPick(column: string, index: number): void;
}

/** Columns of values that turn under the finger and come to rest with one row of each in the middle. */
export type Wheel = ComponentType<WheelProps>;
