import { clamp } from '../lib/rubberBand';
import { GRABBER_BLOCK_HEIGHT } from '../ui/uiConstants';

// Every decision about a drag of the action sheet or the keyboard. Offsets count from the sheet's place at rest,
// velocities are points per second; both are positive downward.

const SHEET_DRAG_DISMISS_FRACTION = 1 / 3;
const SHEET_DRAG_MIN_DISMISS_DISTANCE = 72;
const SHEET_DRAG_FLING_VELOCITY = 800;
/** A sheet or keyboard that is released while it moves up this fast is never dismissed. */
const SHEET_DRAG_RETURN_VELOCITY = -300;
const BAND_RESISTANCE = 1.2;
/** How far a finger has to pull the sheet beyond its upper limit before the phone vibrates. */
const SHEET_DEAD_END_TRAVEL = 32;
/** How far the sheet is beyond its upper limit when the phone vibrates: less than the finger, as the sheet resists. */
export const DEAD_END_BAND = Math.sqrt(SHEET_DEAD_END_TRAVEL) * BAND_RESISTANCE;
export const CROSS_HYSTERESIS = 10;
const GRABBER_BEND_MAX = 20;
const GRABBER_GRAB_SCALE = 1.2;
const CATCH_TRAIL = 12;
const CATCH_MIN_SLOPE = 1;

/** The least and the most that the sheet can be pulled up above its height at rest. */
export const SHEET_EXPAND_MIN = 64;
export const SHEET_EXPAND_MAX = 200;

export const SHEET_RELEASE_SEAT = 0;
export const SHEET_RELEASE_EXPAND = 1;
export const SHEET_RELEASE_DISMISS = 2;

export function dismissDistanceOf(height: number): number {
  'worklet';
  return Math.max(SHEET_DRAG_MIN_DISMISS_DISTANCE, height * SHEET_DRAG_DISMISS_FRACTION);
}

export interface SheetTravel {
  origin: number;
  travel: number;
  /** The touch began above the grabber, so the sheet waits until the finger has come down to it. */
  fromAbove: boolean;
  expand: number;
  maxDown: number;
  canDismiss?: boolean;
}

export function sheetDragOffset({
  origin,
  travel,
  fromAbove,
  expand,
  maxDown,
  canDismiss = true,
}: SheetTravel): number {
  'worklet';
  if (travel < 0 && fromAbove) return origin;
  const raw = origin + travel;
  const top = -expand;
  if (raw < top) return top - Math.sqrt(top - raw) * BAND_RESISTANCE;
  if (canDismiss) return Math.min(raw, maxDown);
  const bottom = Math.max(0, origin);
  return raw > bottom ? bottom + Math.sqrt(raw - bottom) * BAND_RESISTANCE : raw;
}

/**
 * Where the sheet would go if it were released at `y` without a fling: -1 expanded, 0 back to its place at rest,
 * 1 dismissed. Hysteresis prevents flickering.
 */
export function sheetDragZone(y: number, expand: number, dismissDistance: number, zone: number): number {
  'worklet';
  const expandLine = -expand / 2;
  let next = zone;
  if (next === 1 && y <= dismissDistance - CROSS_HYSTERESIS) next = 0;
  if (next === -1 && (expand <= 0 || y >= expandLine + CROSS_HYSTERESIS)) next = 0;
  if (next !== 0) return next;
  if (y >= dismissDistance + CROSS_HYSTERESIS) return 1;
  return expand > 0 && y <= expandLine - CROSS_HYSTERESIS ? -1 : 0;
}

/** 1 down, -1 up, 0 for no fling. */
function flingDirection(velocityX: number, velocityY: number): number {
  'worklet';
  const speed = Math.abs(velocityY);
  if (speed < SHEET_DRAG_FLING_VELOCITY || speed <= Math.abs(velocityX)) return 0;
  return velocityY > 0 ? 1 : -1;
}

export interface SheetRelease {
  y: number;
  velocityY: number;
  velocityX?: number;
  expand: number;
  dismissDistance: number;
  canDismiss?: boolean;
}

export function sheetReleaseTarget({
  y,
  velocityY,
  velocityX = 0,
  expand,
  dismissDistance,
  canDismiss = true,
}: SheetRelease): number {
  'worklet';
  const canExpand = expand > 0;
  const fling = flingDirection(velocityX, velocityY);
  if (fling < 0 && canExpand && y < 0) return SHEET_RELEASE_EXPAND;
  if (fling > 0) return canDismiss && y > 0 ? SHEET_RELEASE_DISMISS : SHEET_RELEASE_SEAT;
  if (canDismiss && velocityY > SHEET_DRAG_RETURN_VELOCITY && y >= dismissDistance) return SHEET_RELEASE_DISMISS;
  return canExpand && y <= -expand / 2 ? SHEET_RELEASE_EXPAND : SHEET_RELEASE_SEAT;
}

/** Whether a keyboard pulled down by `travel` goes away when it is let go. */
export function shouldDismiss(travel: number, distance: number, velocityY: number, velocityX: number): boolean {
  'worklet';
  if (velocityY <= SHEET_DRAG_RETURN_VELOCITY) return false;
  return (flingDirection(velocityX, velocityY) > 0 && travel > 0) || travel >= distance;
}

/** Degrees by which each half of the grabber turns. */
export function grabberBendFor(overpull: number): number {
  'worklet';
  return GRABBER_BEND_MAX * clamp(overpull / DEAD_END_BAND, 0, 1);
}

export function grabberScaleFor(grab: number): number {
  'worklet';
  return 1 + (GRABBER_GRAB_SCALE - 1) * grab;
}

/**
 * Pulls an anchor point along behind the finger, at most `trailLength` away. The way from the anchor to the finger
 * shows where the finger has last been heading.
 */
export function trailAnchor(
  anchorX: number,
  anchorY: number,
  x: number,
  y: number,
  trailLength = CATCH_TRAIL,
): [number, number] {
  'worklet';
  const dx = x - anchorX;
  const dy = y - anchorY;
  const distance = Math.hypot(dx, dy);
  if (distance <= trailLength) return [anchorX, anchorY];
  const k = trailLength / distance;
  return [x - dx * k, y - dy * k];
}

export function headingDown(anchorX: number, anchorY: number, x: number, y: number): boolean {
  'worklet';
  const dy = y - anchorY;
  return dy > 0 && dy >= Math.abs(x - anchorX) * CATCH_MIN_SLOPE;
}

export function flapHoldTakes({
  sheetOpen,
  keyboardSession,
  y,
  flapTop,
}: {
  sheetOpen: boolean;
  keyboardSession: boolean;
  y: number;
  flapTop: number;
}): boolean {
  'worklet';
  return sheetOpen || (keyboardSession && y < flapTop + GRABBER_BLOCK_HEIGHT);
}

export interface ExpandedContent {
  /** How much higher the sheet would have to be to show all its tiles, still without any details. */
  baseOverflow: number;
  rowCount: number;
  rowHeight: number;
  /** The height of the space and the line around the rows of details. */
  chrome: number;
  maxLift: number;
}

/** How many details fit, and how far the sheet must rise above its place at rest to show them. */
export function expandedRestFor({ baseOverflow, rowCount, rowHeight, chrome, maxLift }: ExpandedContent) {
  const cap = Math.max(SHEET_EXPAND_MIN, maxLift);
  const needFor = (count: number) => baseOverflow + (count > 0 ? chrome + count * rowHeight : 0);
  let rows = Math.max(0, rowCount);
  while (rows > 0 && needFor(rows) > cap) rows--;
  return { rows, lift: Math.min(cap, Math.max(SHEET_EXPAND_MIN, Math.ceil(needFor(rows)))) };
}
