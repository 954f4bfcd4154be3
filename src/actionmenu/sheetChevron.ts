import { clamp } from '../lib/rubberBand';

// The chevron at the sheet's foot. A press on it raises the sheet to show the details, or lowers the sheet again.

export const SHEET_CHEVRON_WIDTH = 20;
export const SHEET_CHEVRON_HEIGHT = 3;
/** How far each of the chevron's two bars slants at rest, in degrees. */
const SHEET_CHEVRON_BEND = 24;
export const SHEET_CHEVRON_SLOT = 16;
/** How far the chevron may reach into the bottom inset. */
const SHEET_CHEVRON_DIP = 14;
const SHEET_CHEVRON_EDGE_MIN = 4;
const SHEET_CHEVRON_CLEARANCE = 6;
export const SHEET_CHEVRON_TOUCH_WIDTH = 96;
export const SHEET_CHEVRON_TOUCH_ABOVE = 4;

function chevronBottomFor(bottomInset: number): number {
  return Math.max(SHEET_CHEVRON_EDGE_MIN, bottomInset - SHEET_CHEVRON_DIP);
}

/** `room` is the free height under the sheet's tiles. */
export function chevronFits(room: number, bottomInset: number): boolean {
  return room >= chevronBottomFor(bottomInset) + SHEET_CHEVRON_SLOT + SHEET_CHEVRON_CLEARANCE;
}

export function chevronTouchHeightFor(bottomInset: number): number {
  return chevronBottomFor(bottomInset) + SHEET_CHEVRON_SLOT + SHEET_CHEVRON_TOUCH_ABOVE;
}

/**
 * The slant of the chevron's bars, in degrees. The chevron points up while the sheet is at rest, is flat when the sheet
 * is halfway up, and points down once the sheet is fully pulled up.
 */
export function chevronBendFor(drag: number, expand: number): number {
  'worklet';
  if (expand <= 0) return SHEET_CHEVRON_BEND;
  return SHEET_CHEVRON_BEND * (1 - 2 * clamp(-drag / expand, 0, 1));
}

/** How far the chevron moves down within the rising sheet, so that it stays in place on the screen. */
export function chevronLiftFor(drag: number): number {
  'worklet';
  return Math.max(0, -drag);
}
