import { clamp01 } from '../lib/rubberBand';
import { ASSIGNEE_STRIP_HEIGHT } from './menuRoom';

// The cells of the people assigned. A closed one shows the avatar alone, an open one also the name and a remove button.

export const TRAY_FACE = 40;
export const TRAY_AVATAR = 32;
export const TRAY_CELL_PAD = 4;
const TRAY_CELL_SHUT = TRAY_FACE + 2 * TRAY_CELL_PAD;
export const TRAY_CONTENT_PAD = 12;
/** The space between the visible part of an open cell and the strip's ends. */
const TRAY_EDGE = TRAY_CONTENT_PAD + TRAY_CELL_PAD;
export const TRAY_FACE_TOP = (ASSIGNEE_STRIP_HEIGHT - TRAY_FACE) / 2;
export const TRAY_PRESS_SCALE = 0.9;

/** `full` is the measured width of an open cell's content. `open` runs from 0 to 1, and may swing a little beyond. */
export function trayCellWidth(full: number, open: number): number {
  'worklet';
  return full > TRAY_FACE ? Math.max(TRAY_CELL_SHUT, TRAY_CELL_SHUT + (full - TRAY_FACE) * open) : TRAY_CELL_SHUT;
}

/** The opacity of the person's name, which fades in only once the cell is wide enough for it. */
export function trayInfoOpacity(fade: number): number {
  'worklet';
  return clamp01((fade - 0.3) / 0.7);
}

/** The left edge of a cell's visible part while the cells before it are closed. */
function trayFaceLeft(index: number): number {
  'worklet';
  return TRAY_EDGE + index * TRAY_CELL_SHUT;
}

interface OpeningCell {
  index: number;
  full: number;
  open: number;
  viewport: number;
}

/** The smallest scroll offset that shows all of an opening cell, or its left end if the cell is too wide for that. */
export function trayRevealRight({ index, full, open, viewport }: OpeningCell): number {
  'worklet';
  if (viewport <= 0 || full <= TRAY_FACE) return 0;
  const left = trayFaceLeft(index);
  const right = left + TRAY_FACE + (full - TRAY_FACE) * clamp01(open);
  return Math.max(0, Math.min(right + TRAY_EDGE - viewport, left - TRAY_EDGE));
}

interface SettlingTray {
  /** The index of the opening cell, or −1 when all are closing. */
  index: number;
  count: number;
  full: number;
  scrollX: number;
  viewport: number;
}

/** The offset to which the strip scrolls back when a cell has closed; null when it can stay where it is. */
export function traySettleLeft({ index, count, full, scrollX, viewport }: SettlingTray): number | null {
  if (viewport <= 0 || scrollX <= 0) return null;
  const isOpening = index >= 0;
  const extra = isOpening ? Math.max(0, full - TRAY_FACE) : 0;
  const content = 2 * TRAY_CONTENT_PAD + count * TRAY_CELL_SHUT + extra;
  const end = Math.max(0, content - viewport);
  const x = Math.min(scrollX, end, isOpening ? trayFaceLeft(index) - TRAY_EDGE : Number.POSITIVE_INFINITY);
  return x < scrollX - 0.5 ? x : null;
}
