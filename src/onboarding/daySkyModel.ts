import { clamp01 } from '../lib/rubberBand';
// What the sky shows at a given time on the story's two clocks. The day clock counts days: 0 is noon, 0.5 midnight, 1
// the next noon. The weather day counts through the kinds of weather, and starts over after the last.

export const SKY_BODY_SIZE = 40;
/** The least height of sky above a panel. */
const SKY_MIN_BAND = 72;
/** The height of sky at which the weather is drawn at scale 1. */
const WEATHER_REF_BAND = 130;
export const WEATHER = ['clear', 'rain', 'rainbow'] as const;
export const WEATHER_DAYS = WEATHER.length;
/** @offered One for each colour of the rainbow. */
export const RAINBOW_STRIPES = 5;

/** The start of the night and its full darkness, as distances from midnight in days. */
const NIGHT_STARTS = 0.4;
const NIGHT_FULL = 0.1;
const STARS_FROM = 0.6;
const WEATHER_GONE_AT = 0.6;
const BAR_FLIP = 0.5;
const BAR_HYSTERESIS = 0.1;
const PANEL_MARGIN = 12;

export function nightAmount(clock: number, reduceMotion: boolean): number {
  'worklet';
  const fromMidnight = Math.abs(clock - Math.floor(clock) - 0.5);
  if (reduceMotion) return 1 - 2 * fromMidnight;
  return clamp01((NIGHT_STARTS - fromMidnight) / (NIGHT_STARTS - NIGHT_FULL));
}

export function starsAmount(night: number): number {
  'worklet';
  return clamp01((night - STARS_FROM) / (1 - STARS_FROM));
}

export function weatherAmount(night: number): number {
  'worklet';
  return clamp01(1 - night / WEATHER_GONE_AT);
}

export function wheelDegrees(clock: number): number {
  'worklet';
  return clock * 360;
}

export function weatherLayerAmount(weatherDay: number, day: number): number {
  'worklet';
  return clamp01(1 - Math.min(Math.abs(weatherDay - day), Math.abs(weatherDay - day - WEATHER_DAYS)));
}

/** Whether the status bar has its look for the night. The hysteresis keeps it from flickering at dusk. */
export function statusBarNight(night: number, wasNight: boolean): boolean {
  'worklet';
  return wasNight ? night > BAR_FLIP - BAR_HYSTERESIS : night >= BAR_FLIP + BAR_HYSTERESIS;
}

interface PanelRoom {
  /** The top inset of the safe area. */
  top: number;
  roomTop: number;
  roomBottom: number;
  height: number;
  minScale: number;
  band?: number;
}

export interface PanelFit {
  /** The panel's top edge. */
  y: number;
  scale: number;
  /** How far the panel has to move down from the centre of its room. */
  shift: number;
}

/** Centres a panel in its room, leaves a band of sky above it, and shrinks it where it would not fit. */
export function panelFit({ top, roomTop, roomBottom, height, minScale, band = SKY_MIN_BAND }: PanelRoom): PanelFit {
  const centred = roomTop + (roomBottom - roomTop - height) / 2;
  const lowestTop = Math.max(top + band, roomTop);
  const bottomLimit = roomBottom - PANEL_MARGIN;
  let scale = 1;
  let y = Math.min(Math.max(centred, lowestTop), bottomLimit - height);
  if (lowestTop > bottomLimit - height) {
    scale = Math.max((bottomLimit - lowestTop) / height, minScale);
    // Smaller rows are still better than a heading beyond the screen's edge.
    if (bottomLimit - height * scale < top) scale = Math.max(0, (bottomLimit - top - PANEL_MARGIN) / height);
    y = Math.min(lowestTop, bottomLimit - height * scale);
  }
  return { y, scale, shift: y - centred };
}

interface SkyRoom {
  width: number;
  top: number;
  horizon: number | undefined;
  /** The diameter of the sun and the moon. */
  size: number;
}

const skyHeight = ({ width, top, horizon, size }: SkyRoom) =>
  width > 0 && horizon !== undefined && horizon - top >= size ? horizon - top : null;

/** The wheel with sun and moon: at its top they are in the middle of the sky, at its sides off the screen. */
export function skyWheel(room: SkyRoom): { radius: number; pivotX: number; pivotY: number } | null {
  const height = skyHeight(room);
  if (height === null) return null;
  const radius = room.width / 2 + room.size / 2;
  return { radius, pivotX: room.width / 2, pivotY: room.top + height / 2 + radius };
}

interface Cloud {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface SkyWeather {
  width: number;
  height: number;
  scale: number;
  sun: { x: number; y: number; r: number };
  clouds: Cloud[];
  rain: { x: number; y: number; length: number }[];
  rainbow: { cx: number; cy: number; radius: number; half: number; stripe: number };
}

const RAIN_ROWS = [
  { at: 0, columns: [-27, -9, 9, 27] },
  { at: 0.8, columns: [-18, 0, 18] },
];

/** Where the weather lies in the band of sky, measured from its top left corner. */
export function skyWeather(room: SkyRoom): SkyWeather | null {
  const height = skyHeight(room);
  if (height === null) return null;

  const { width, size } = room;
  const scale = Math.min(Math.max(height / WEATHER_REF_BAND, 0.55), 1.2);
  const sun = { x: width / 2, y: height / 2, r: size / 2 };
  const cloudTop = sun.y - 0.45 * sun.r;
  const cloudBottom = sun.y + sun.r + 6 * scale;
  const rainCloud = {
    x: sun.x + 4 * scale,
    y: (cloudTop + cloudBottom) / 2,
    w: Math.max(88 * scale, 2.8 * sun.r),
    h: cloudBottom - cloudTop,
  };
  const smallCloud = { x: sun.x - 78 * scale, y: sun.y - 10 * scale, w: 56 * scale, h: 30 * scale };
  const length = 14 * scale;
  const rise = 0.3 * height;
  const half = 0.28 * width;
  const radius = (half ** 2 + rise ** 2) / (2 * rise);
  return {
    width,
    height,
    scale,
    sun,
    clouds: [rainCloud, smallCloud],
    rain: RAIN_ROWS.flatMap(({ at, columns }) =>
      columns.map((k) => ({ x: rainCloud.x + k * scale, y: cloudBottom - 2 * scale + at * length, length })),
    ),
    rainbow: {
      cx: width / 2,
      cy: height + radius - rise,
      radius,
      half,
      stripe: Math.min(Math.max(3.6 * scale, 2), 4.5),
    },
  };
}
