import { clamp } from '../lib/rubberBand';
import { SPRING_SETTLE, SPRING_SNAPPY } from '../ui/motion';

// Geometry and motion of the year view. Everything follows one progress value: 0 shows the month calendar, 1 the year.

export const YEAR_VARIANTS = ['drop', 'zoom'] as const;
export type YearVariant = (typeof YEAR_VARIANTS)[number];
export const DEFAULT_YEAR_VARIANT: YearVariant = 'drop';

export const YEAR_FLAIRS = ['cascade', 'here', 'bump'] as const;
export type YearFlair = Readonly<Record<(typeof YEAR_FLAIRS)[number], boolean>>;
export const DEFAULT_YEAR_FLAIR: YearFlair = Object.freeze({ cascade: true, here: true, bump: true });
export const NO_YEAR_FLAIR: YearFlair = Object.freeze({ cascade: false, here: false, bump: false });

export const YEAR_GRID = {
  yearLabelHeight: 50,
  horizontalMargin: 10,
  verticalMargin: 20,
  topPadding: 10,
  minimumBottomOffset: 80,
  maxMonthHeight: 140,
  calendarTopOffset: 25,
};
export const YEAR_CONTAINER_PADDING = 22;
export const YEAR_GRID_TOP_PADDING = 30;
const YEAR_GRID_BOTTOM_GAP = 60;
const YEAR_DROP = 64;
const HOME_PUSH_BACK = 0.04;
const HOME_PUSH_BACK_FROM = 0.6;
export const YEAR_OPEN_SPRING = { ...SPRING_SETTLE, overshootClamping: true };
export const YEAR_CLOSE_SPRING = SPRING_SNAPPY;
export const YEAR_WARM_UP_MS = 3000;
export const YEAR_WINDOW = 10;
const MIN_YEAR = 1000;
const MAX_YEAR = 3000;
const YEAR_CASCADE_BANDS = 5;
const YEAR_CASCADE_SPAN = 0.45;
const YEAR_HERE_OUTSET = 6;
export const YEAR_HERE_RADIUS = 14;
export const YEAR_HERE_SCALE_FROM = 0.8;
const YEAR_HERE_FROM = 0.85;
const YEAR_HERE_UNTIL = 0.02;
export const YEAR_TYPE = {
  yearFontSize: 30,
  monthFontSize: 13,
  monthKern: 0.5,
  dayFontSize: 9,
  todayCircle: 0.8,
};
export const YEAR_PRESS = { scale: 0.95, opacity: 0.6 };

const COLUMNS = 3;
const ROWS = 4;

export interface YearLayout {
  screenWidth: number;
  screenHeight: number;
  topInset: number;
}

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Frame {
  cx: number;
  cy: number;
  width: number;
  height: number;
}

export interface ZoomGeometry {
  tile: Rect;
  calendarTop: number;
  calendarHeight: number;
  calendarPadding?: number;
  clipHeight?: number;
  screenWidth: number;
  screenHeight: number;
  variant: YearVariant;
}

export interface Zoom {
  scaleX: number;
  scaleY: number;
  translateX: number;
  translateY: number;
}

const STILL: Zoom = { scaleX: 1, scaleY: 1, translateX: 0, translateY: 0 };

export function yearGridSize({ screenWidth, screenHeight, topInset }: YearLayout): { width: number; height: number } {
  'worklet';
  return {
    width: screenWidth - 2 * YEAR_CONTAINER_PADDING,
    height: screenHeight - topInset - YEAR_GRID_BOTTOM_GAP,
  };
}

/** Where January's tile begins in the box of a year's grid, the size of a tile, and the distance to the next one. */
export function gridLattice(box: { width: number; height: number }) {
  'worklet';
  const { horizontalMargin, verticalMargin, minimumBottomOffset, maxMonthHeight } = YEAR_GRID;
  const monthsTop = YEAR_GRID.yearLabelHeight + YEAR_GRID.topPadding;
  const gaps = (ROWS - 1) * verticalMargin;
  const width = (box.width - (COLUMNS + 1) * horizontalMargin) / COLUMNS;
  const height = Math.min((box.height - monthsTop - gaps) / ROWS, maxMonthHeight);
  const topOffset = Math.max(0, box.height - (monthsTop + ROWS * height + gaps) - minimumBottomOffset);
  return {
    left: horizontalMargin,
    top: topOffset + monthsTop,
    width,
    height,
    pitchX: width + horizontalMargin,
    pitchY: height + verticalMargin,
  };
}

/** Like `gridLattice`, but measured from the corner of the whole year page. */
export function tileLattice(layout: YearLayout) {
  'worklet';
  const inBox = gridLattice(yearGridSize(layout));
  return {
    ...inBox,
    left: YEAR_CONTAINER_PADDING + inBox.left,
    top: layout.topInset + YEAR_GRID_TOP_PADDING + inBox.top,
  };
}

/** A month's tile on a year page whose top edge is at 0. */
export function yearTileRect(month: number, layout: YearLayout): Rect {
  'worklet';
  const { left, top, width, height, pitchX, pitchY } = tileLattice(layout);
  return { x: left + (month % COLUMNS) * pitchX, y: top + Math.floor(month / COLUMNS) * pitchY, width, height };
}

/** The tile nearest to a point, which may also lie in a gap or outside the grid. */
export function yearTileAt(
  point: { x: number; y: number },
  scrollY: number,
  layout: YearLayout,
): { month: number; yearIndex: number; rect: Rect } {
  'worklet';
  const { left, top, width, height, pitchX, pitchY } = tileLattice(layout);
  const yearIndex = Math.max(0, Math.floor((point.y + scrollY) / layout.screenHeight));
  const yearTop = yearIndex * layout.screenHeight - scrollY;
  const column = clamp(Math.round((point.x - left - width / 2) / pitchX), 0, COLUMNS - 1);
  const row = clamp(Math.round((point.y - yearTop - top - height / 2) / pitchY), 0, ROWS - 1);
  const month = row * COLUMNS + column;
  const rect = yearTileRect(month, layout);
  return { month, yearIndex, rect: { ...rect, y: rect.y + yearTop } };
}

export function yearTileOnScreen(rect: Rect, yearOffset: number, screenHeight: number): Rect {
  'worklet';
  return { ...rect, y: Math.min(Math.max(0, rect.y + yearOffset), screenHeight - rect.height) };
}

export function yearHereRect({ x, y, width, height }: Rect) {
  return {
    left: x - YEAR_HERE_OUTSET,
    top: y - YEAR_HERE_OUTSET,
    width: width + 2 * YEAR_HERE_OUTSET,
    height: height + 2 * YEAR_HERE_OUTSET,
  };
}

/** The horizontal bands of a year page, which appear one after the other: the year's label, then each row of months. */
export function yearCascadeBands(layout: YearLayout): Array<{ top: number; height: number }> {
  const { top, pitchY } = tileLattice(layout);
  const rowCuts = [1, 2, 3].map((row) => top + row * pitchY - YEAR_GRID.verticalMargin / 2);
  const edges = [0, top - YEAR_GRID.topPadding / 2, ...rowCuts, layout.screenHeight];
  return edges.slice(0, -1).map((edge, index) => ({ top: edge, height: edges[index + 1] - edge }));
}

export function yearBandReveal(progress: number, band: number, reduceMotion: boolean): number {
  'worklet';
  if (reduceMotion || progress >= 1) return 1;
  const start = (band * (1 - YEAR_CASCADE_SPAN)) / (YEAR_CASCADE_BANDS - 1);
  return clamp((progress - start) / YEAR_CASCADE_SPAN, 0, 1);
}

/** 1 shows the highlight behind the month that the user came from, 0 clears it, −1 leaves it as it is. */
export function yearHereCue(progress: number): number {
  'worklet';
  if (progress >= YEAR_HERE_FROM) return 1;
  return progress <= YEAR_HERE_UNTIL ? 0 : -1;
}

export function yearContentDrop(progress: number, variant: YearVariant, reduceMotion: boolean): number {
  'worklet';
  return reduceMotion || variant !== 'drop' ? 0 : (clamp(progress, 0, 1) - 1) * YEAR_DROP;
}

export function homePushBackScale(progress: number, reduceMotion: boolean): number {
  'worklet';
  if (reduceMotion) return 1;
  const t = clamp((progress - HOME_PUSH_BACK_FROM) / (1 - HOME_PUSH_BACK_FROM), 0, 1);
  return 1 - HOME_PUSH_BACK * t * t * (3 - 2 * t);
}

function frameOf({ x, y, width, height }: Rect): Frame {
  'worklet';
  return { cx: x + width / 2, cy: y + height / 2, width, height };
}

/** The part of a month's tile that lies below the month's name. */
export function tileDayGrid({ x, y, width, height }: Rect): Rect {
  'worklet';
  const { calendarTopOffset } = YEAR_GRID;
  return { x, y: y + calendarTopOffset, width, height: height - calendarTopOffset };
}

function calendarFrameOf(geometry: ZoomGeometry): Frame {
  'worklet';
  const { screenWidth, calendarTop, calendarHeight, calendarPadding = 0 } = geometry;
  return {
    cx: screenWidth / 2,
    cy: calendarTop + calendarHeight / 2,
    width: screenWidth - 2 * calendarPadding,
    height: calendarHeight,
  };
}

/** The frame that calendar and month tile both fill during the zoom, so that they look like one surface. */
function sharedFrame(progress: number, calendar: Frame, tile: Frame): Frame {
  'worklet';
  const between = (from: number, to: number) => from + (to - from) * progress;
  const width = between(calendar.width, tile.width);
  return {
    cx: between(calendar.cx, tile.cx),
    cy: between(calendar.cy, tile.cy),
    width,
    height: progress <= 1 ? between(calendar.height, tile.height) : (tile.height * width) / tile.width,
  };
}

/** Lets a pinch that goes beyond the open year view shrink the page further. */
function bandScale(progress: number, geometry: ZoomGeometry): number {
  'worklet';
  if (progress <= 1) return 1;
  const { width } = calendarFrameOf(geometry);
  return Math.max(0, 1 - ((progress - 1) * (width - geometry.tile.width)) / geometry.tile.width);
}

function overlayFromTop(progress: number, geometry: ZoomGeometry): Zoom {
  'worklet';
  const scale = bandScale(progress, geometry) / homePushBackScale(progress, false);
  return { ...STILL, scaleX: scale, scaleY: scale };
}

export function yearOverlayZoom(
  progress: number,
  geometry: ZoomGeometry,
  reduceMotion: boolean,
): Zoom & { opacity: number } {
  'worklet';
  const p = Math.max(0, progress);
  const opacity = Math.min(1, p);
  if (reduceMotion) return { opacity, ...STILL };
  if (geometry.variant === 'drop') return { opacity, ...overlayFromTop(p, geometry) };

  // The overlay lies inside the home screen, so it has to cancel out the scale that pushes that screen back.
  const root = homePushBackScale(progress, false);
  const tile = frameOf(tileDayGrid(geometry.tile));
  const frame = sharedFrame(p, calendarFrameOf(geometry), tile);
  const sx = frame.width / tile.width;
  const sy = frame.height / tile.height;
  const cx = geometry.screenWidth / 2;
  const cy = geometry.screenHeight / 2;
  return {
    opacity,
    scaleX: sx / root,
    scaleY: sy / root,
    translateX: (frame.cx - cx - sx * (tile.cx - cx)) / root,
    translateY: (frame.cy - cy - sy * (tile.cy - cy)) / root,
  };
}

export function calendarZoom(progress: number, geometry: ZoomGeometry, reduceMotion: boolean): Zoom {
  'worklet';
  if (reduceMotion || progress <= 0 || geometry.variant !== 'zoom') return STILL;
  const root = homePushBackScale(progress, false);
  const calendar = calendarFrameOf(geometry);
  const frame = sharedFrame(progress, calendar, frameOf(tileDayGrid(geometry.tile)));
  const sx = frame.width / calendar.width;
  const sy = frame.height / calendar.height;
  const cx = geometry.screenWidth / 2;
  const cy = geometry.screenHeight / 2;
  const clipCy = geometry.calendarTop + (geometry.clipHeight ?? 0) / 2;
  return {
    scaleX: sx / root,
    scaleY: sy / root,
    translateX: (frame.cx - cx) / root,
    translateY: (frame.cy - cy - root * (clipCy - cy) + sy * (clipCy - calendar.cy)) / root,
  };
}

export interface YearWindow {
  min: number;
  max: number;
}

export function yearRangeFor(year: number): YearWindow {
  const half = Math.floor(YEAR_WINDOW / 2);
  return { min: Math.max(MIN_YEAR, year - half), max: Math.min(MAX_YEAR, year + half) };
}

export function yearSeatIndex(year: number, { min, max }: YearWindow): number {
  return year < min || year > max ? -1 : year - min;
}

/** The page and the day to select when a month is picked: today in today's month, otherwise the month's first day. */
export function monthPick(month: number, year: number, today: Date): { index: number; date: Date; selected: Date } {
  const date = new Date(year, month, 1);
  const index = (year - today.getFullYear()) * 12 + month - today.getMonth();
  return { index, date, selected: index === 0 ? today : date };
}
