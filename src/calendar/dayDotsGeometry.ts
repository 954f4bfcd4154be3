import { clamp } from '../lib/rubberBand';
import { DAY_ITEM_WIDTH, DAY_SIZE, SELECTION_CIRCLE_DROP } from '../ui/uiConstants';

// Positions of the dots under a day. The origin is the centre of the day's circle, with y pointing down; angles turn
// from the positive x axis towards positive y, so π / 2 is straight down. Positions are kept in polar form, so that a
// moving dot goes around the circle instead of across it.

export const CIRCLE_RADIUS = DAY_SIZE / 2;
/** The circle's centre, measured from the top of the day's cell. */
export const CIRCLE_CENTRE_Y = DAY_SIZE / 2 + SELECTION_CIRCLE_DROP;
export const DOT_SIZE = 4;
export const ROW_BELOW_CENTRE = 10.5;
const RESTING_PITCH = 6;
const RESTING_DOTS = 3;
/** The most dots that stand around the selection circle. */
export const MAX_ARC_DOTS = 5;
const ORBIT_RADIUS = CIRCLE_RADIUS + 5;
const ARC_PITCH = 6 / ORBIT_RADIUS;
const FAN_CENTRE_ANGLE = Math.PI - Math.asin(ROW_BELOW_CENTRE / ORBIT_RADIUS);
const SEAT_TOP_ANGLE = Math.PI - Math.asin(4.5 / ORBIT_RADIUS);
/** The distance between a dot's centre and the edge of the selection circle. */
export const DOT_BEYOND = ORBIT_RADIUS - CIRCLE_RADIUS;
const AVOID_SOFT = 2.5;
/** An offset that means that the selection circle is not near the day. */
export const CIRCLE_FAR = 10000;
const CIRCLE_NEAR_RANGE = Math.max(48, DAY_ITEM_WIDTH / 2);
const DOT_PHASE = 0.07;
const DOT_SPAN = 0.72;
const OVERFLOW_GAP = 1.1;
const OVERFLOW_INK_INSET = 0.75;
export const OVERFLOW_FONT_SIZE = 9;
export const OVERFLOW_LETTER_SPACING = -0.5;
const LABEL_RIM_GAP = 2.5;

export interface DotRowLayout {
  /** The number of dots around the circle. */
  count: number;
  restingCount: number;
  /** The number of lists without a dot, such as "+2"; null when all have one. */
  restingLabel: string | null;
  fanLabel: string | null;
  labelWidth: number;
  dotsWidth: number;
  rowWidth: number;
}

/** The path of a dot or a label from the row under the number to its place around the circle. */
export interface Track {
  restX: number;
  restAngle: number;
  restRadius: number;
  seatAngle: number;
  seatRadius: number;
}

export interface DotTrack extends Track {
  /** Whether the dot is visible in the row. */
  resting: boolean;
}

export interface LabelTrack extends Track {
  seatX: number;
  seatY: number;
  reachBeyondCircle: number;
}

function overflowWidth(text: string | null): number {
  if (!text) return 0;
  return Math.round(text.length * OVERFLOW_FONT_SIZE * 0.648 + OVERFLOW_LETTER_SPACING * (text.length - 1));
}

export function rowLayout(n: number): DotRowLayout {
  const count = Math.min(n, MAX_ARC_DOTS);
  const restingCount = Math.min(n, RESTING_DOTS);
  const restingLabel = n > restingCount ? `+${n - restingCount}` : null;
  const labelWidth = overflowWidth(restingLabel);
  const dotsWidth = restingCount > 0 ? (restingCount - 1) * RESTING_PITCH + DOT_SIZE : 0;
  return {
    count,
    restingCount,
    restingLabel,
    fanLabel: n > count ? `+${n - count}` : null,
    labelWidth,
    dotsWidth,
    rowWidth: dotsWidth + (labelWidth > 0 ? OVERFLOW_GAP + labelWidth : 0),
  };
}

function labelRestX({ rowWidth, dotsWidth, labelWidth }: DotRowLayout): number {
  return -rowWidth / 2 + dotsWidth + OVERFLOW_GAP + labelWidth / 2;
}

function polar(x: number, y: number): { angle: number; radius: number } {
  return { angle: Math.atan2(y, x), radius: Math.hypot(x, y) };
}

function seatAngle(index: number, count: number): number {
  'worklet';
  return Math.min(FAN_CENTRE_ANGLE + ((count - 1) / 2) * ARC_PITCH, SEAT_TOP_ANGLE) - index * ARC_PITCH;
}

/** A dot that has no place in the row starts from behind the "+2" label. */
export function dotPath(index: number, layout: DotRowLayout): DotTrack {
  const resting = index < layout.restingCount;
  const restX = resting ? -layout.rowWidth / 2 + DOT_SIZE / 2 + index * RESTING_PITCH : labelRestX(layout);
  const rest = polar(restX, ROW_BELOW_CENTRE);
  return {
    resting,
    restX,
    restAngle: rest.angle,
    restRadius: rest.radius,
    seatAngle: seatAngle(index, layout.count),
    seatRadius: ORBIT_RADIUS,
  };
}

/**
 * The path of the "+2" label to its place beside the selection circle. In a narrow cell that place is lower, still
 * along the circle.
 */
export function labelPath(layout: DotRowLayout): LabelTrack {
  const width = Math.max(layout.labelWidth, overflowWidth(layout.fanLabel));
  const ring = CIRCLE_RADIUS + LABEL_RIM_GAP;
  const hit = Math.sqrt(ring ** 2 - ROW_BELOW_CENTRE ** 2);
  const seatX = Math.min(hit - OVERFLOW_INK_INSET + width / 2, DAY_ITEM_WIDTH / 2 - 2 - width / 2);
  const ink = seatX - width / 2 + OVERFLOW_INK_INSET;
  const seatY = ink >= hit ? ROW_BELOW_CENTRE : Math.sqrt(ring ** 2 - Math.max(0, ink) ** 2);
  const restX = labelRestX(layout);
  const rest = polar(restX, ROW_BELOW_CENTRE);
  const seat = polar(seatX, seatY);
  return {
    restX,
    seatX,
    seatY,
    restAngle: rest.angle,
    restRadius: rest.radius,
    seatAngle: seat.angle,
    seatRadius: seat.radius,
    reachBeyondCircle: seat.radius - CIRCLE_RADIUS,
  };
}

/** A dot's own progress: the dots start to move one after the other. */
export function slotProgress(proximity: number, index: number): number {
  'worklet';
  return clamp((proximity - index * DOT_PHASE) / DOT_SPAN, 0, 1);
}

interface Point {
  x: number;
  y: number;
}

function steer({ restAngle, restRadius, seatAngle: toAngle, seatRadius }: Track, t: number): Point {
  'worklet';
  const angle = restAngle + (toAngle - restAngle) * t;
  const radius = restRadius + (seatRadius - restRadius) * t;
  return { x: radius * Math.cos(angle), y: radius * Math.sin(angle) };
}

/**
 * Pushes a point outwards if it is closer than `reach` to the circle's centre. The push starts softly, so that the
 * point moves smoothly.
 */
function pushedRadius(distance: number, reach: number): number {
  'worklet';
  if (distance >= reach) return distance;
  if (distance <= reach - 2 * AVOID_SOFT) return reach - AVOID_SOFT;
  return distance + (reach - distance) ** 2 / (4 * AVOID_SOFT);
}

/** Keeps a point out of the circle with the centre (`circleX`, 0) and the radius `reach`. */
export function avoid({ x, y }: Point, circleX: number, reach: number): Point {
  'worklet';
  const dx = x - circleX;
  const distance = Math.hypot(dx, y);
  if (distance >= reach || distance === 0) return { x, y };
  const push = pushedRadius(distance, reach) / distance;
  return { x: circleX + dx * push, y: y * push };
}

export function isFar(offset: number): boolean {
  'worklet';
  return Math.abs(offset) >= CIRCLE_FAR;
}

export function nearOffset(offset: number): number {
  'worklet';
  if (offset <= -CIRCLE_NEAR_RANGE) return -CIRCLE_FAR;
  return offset >= CIRCLE_NEAR_RANGE ? CIRCLE_FAR : offset;
}

export function wrapCurve(t: number): number {
  'worklet';
  return t * t * (3 - 2 * t);
}

/**
 * How far a day's dots have moved around the selection circle, 0 to 1: usually `wrap`, which lags behind the circle.
 * When the circle leaves to the left, the dots return to their row without that lag.
 */
export function wrapFor(wrap: number, offset: number, proximity: number): number {
  'worklet';
  return offset >= 0 ? wrap : Math.min(wrap, wrapCurve(Math.max(0, proximity)));
}

export interface CircleNear {
  circleOffset: number;
  circleRadius: number;
}

/** The point at `t` (0 to 1) of the path, pushed out of the selection circle if need be. */
export function placed(track: Track, t: number, { circleOffset, circleRadius }: CircleNear, beyond: number): Point {
  'worklet';
  const point = steer(track, t);
  return isFar(circleOffset) || circleRadius <= 0 ? point : avoid(point, circleOffset, circleRadius + beyond);
}
