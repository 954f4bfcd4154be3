import type { CameraDevice, CameraLens, PixelSize } from '../platform/camera';

// A raw zoom is the camera's own factor. The shown zoom is relative to the main lens, which is therefore shown as 1×.

/** From this many megapixels on, the middle of the sensor alone gives a picture good enough for its own zoom stop. */
const CROP_MIN_MP = 40;
/** The shown zoom of the stop that uses only the middle of the sensor. */
const CROP_FACTOR = 2;
/** If a lens has a shown zoom this close to `CROP_FACTOR`, the stop for the middle of the sensor is left out. */
const CROP_TOLERANCE = 0.5;
/** Duration of the zoom to a tapped stop. */
const LENS_RAMP_MS = 250;
/** The slowest zoom, in doublings a second, for cameras that take a rate and not a duration. */
const MIN_RAMP_RATE = 1;

/** @offered For requesting one back camera with all lenses, where the system's default has fewer. */
export const LENS_FILTER: readonly string[] = Object.freeze(['ultra-wide-angle', 'wide-angle', 'telephoto']);

export interface LensFacts {
  id: string;
  minZoom: number;
  maxZoom: number;
  /** Raw zooms at which another lens takes over. */
  switchFactors: readonly number[];
  hasUltraWide: boolean;
  mainMegapixels: number;
}

export interface ZoomStop {
  readonly raw: number;
  readonly display: number;
}

export interface ZoomStops {
  /** The raw zoom that is shown as 1×. */
  readonly base: number;
  /** In rising order of zoom. */
  readonly stops: readonly ZoomStop[];
  /** Index of the stop at `base`. */
  readonly mainIndex: number;
  readonly zoomable: boolean;
}

const NO_STOPS: ZoomStops = Object.freeze({ base: 1, stops: Object.freeze([]), mainIndex: 0, zoomable: false });

const finiteOr = (value: unknown, fallback: number) => (Number.isFinite(value) ? (value as number) : fallback);

/** Reads a property of a camera. Some cameras do not have it, and some throw when asked: the fallback is for both. */
function readOr<Value>(read: () => Value | null | undefined, fallback: Value): Value {
  try {
    return read() ?? fallback;
  } catch {
    return fallback;
  }
}

function maxMegapixels(sizes: readonly PixelSize[] | null | undefined): number {
  const pixels = (sizes ?? []).map(({ width, height }) => finiteOr(width, 0) * finiteOr(height, 0));
  return Math.max(0, ...pixels) / 1_000_000;
}

export function lensFacts(device: CameraDevice | null | undefined): LensFacts | null {
  if (!device) return null;
  const lenses = readOr<CameraLens[]>(() => [...device.lenses], []);
  const types = lenses.map((lens) => readOr(() => lens.type, 'unknown'));
  const main = lenses[types.indexOf('wide-angle')] ?? device;
  return {
    id: readOr(() => device.id, ''),
    minZoom: readOr(() => device.minZoom, 1),
    maxZoom: readOr(() => device.maxZoom, 1),
    switchFactors: readOr<number[]>(() => [...device.lensSwitchFactors], []),
    hasUltraWide: types.includes('ultra-wide-angle'),
    mainMegapixels: maxMegapixels(readOr<readonly PixelSize[]>(() => main.resolutions('photo'), [])),
  };
}

/** Rounds a zoom for display and comparison: to tenths, and from 10 on to whole numbers. */
export function roundZoom(zoom: number): number {
  const value = finiteOr(zoom, 1);
  return value < 10 ? Math.round(value * 10) / 10 : Math.round(value);
}

export function clampZoom(zoom: number, min: number, max: number): number {
  const lowest = finiteOr(min, 1);
  const highest = Math.max(lowest, finiteOr(max, lowest));
  return Math.min(highest, Math.max(lowest, finiteOr(zoom, lowest)));
}

export function zoomStops(facts: LensFacts | null): ZoomStops {
  if (!facts) return NO_STOPS;
  const min = Math.max(0.001, finiteOr(facts.minZoom, 1));
  const max = Math.max(min, finiteOr(facts.maxZoom, min));
  const switches = facts.switchFactors.filter((factor) => Number.isFinite(factor) && factor > 0).sort((a, b) => a - b);
  // The first switch leads from the ultra-wide lens to the main one, so its factor is the raw zoom of 1×.
  const base = clampZoom(facts.hasUltraWide && switches[0] > min ? switches[0] : 1, min, max);

  const raws = roundZoom(min / base) < 1 ? [min, base] : [base];
  raws.push(...switches.filter((factor) => factor <= max && roundZoom(factor / base) > 1));
  const crop = CROP_FACTOR * base;
  const isServed = raws.some((raw) => Math.abs(raw / base - CROP_FACTOR) < CROP_TOLERANCE);
  if (finiteOr(facts.mainMegapixels, 0) >= CROP_MIN_MP && crop <= max && !isServed) raws.push(crop);
  raws.sort((a, b) => a - b);

  return Object.freeze({
    base,
    stops: Object.freeze(raws.map((raw) => Object.freeze({ raw, display: raw / base }))),
    mainIndex: Math.max(0, raws.indexOf(base)),
    zoomable: max > min * 1.01,
  });
}

/** Index of the highest stop that the shown zoom has reached. */
export function selectedStop(stops: readonly ZoomStop[], zoom: number): number {
  const shown = roundZoom(zoom);
  return Math.max(
    0,
    stops.findLastIndex(({ display }) => roundZoom(display) <= shown),
  );
}

/** Whether the shown zoom has reached or passed a stop on its way. */
export function stopArrived(from: number, to: number, stops: readonly ZoomStop[]): boolean {
  const a = roundZoom(from);
  const b = roundZoom(to);
  return stops.some(({ display }) => {
    const stop = roundZoom(display);
    return (a < stop && stop <= b) || (a > stop && stop >= b);
  });
}

export const zoomSpoken = (zoom: number) => String(roundZoom(zoom));

export const zoomLabel = (zoom: number, withSign: boolean) =>
  zoomSpoken(zoom).replace(/^0\./, '.') + (withSign ? '×' : '');

/** How fast to move from one raw zoom to another: a duration in ms, but on "ios" a rate in doublings a second. */
export function zoomRamp(platform: string, from: number, to: number, ms = LENS_RAMP_MS): number {
  if (platform !== 'ios') return ms;
  const doublings = from > 0 && to > 0 ? Math.abs(Math.log2(to / from)) : 1;
  return Math.max(MIN_RAMP_RATE, doublings / (ms / 1000));
}
