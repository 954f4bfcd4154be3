import { clamp01 } from '../lib/rubberBand';
import { PILL_GAP, type PillLayouts, type PillOrder } from './slidingIndicator';

// With short names on, a pill shows the initials of its list, and widens to the full name while it is active or picked.
// An expansion map holds how far each pill is open, 0 to 1, by pill id; a missing pill is closed. Maps are never
// mutated.

/** The measured widths of the parts of a pill with a short name. They arrive one at a time. */
export interface ShortGeom {
  /** The width of everything before the label. */
  lead?: number;
  /** The width of the initials. */
  short?: number;
  /** The width of the icons and the full name. */
  full?: number;
}
export type ShortGeoms = Record<string, ShortGeom>;
export type ExpansionMap = Record<string, number>;

/**
 * A jump of the highlight to another pill. Pills that were open before the jump close, and those on the way stay
 * closed.
 */
export interface Travel {
  /** The index of the pill that is jumped to; −1 while there is no jump. */
  to: number;
  head0: number;
  e0: ExpansionMap;
}

const MAX_INITIALS = 3;
const INITIALS_FALLBACK = '…';
const PILL_TRAIL_PAD = 15;
export const SHORT_GROUP_MAX = 129;
export const NO_EXPANSION: ExpansionMap = {};
export const NO_TRAVEL: Travel = { to: -1, head0: 0, e0: {} };

const ESTIMATED_INITIAL_WIDTH = 10;
const INITIALS_GONE_AT = 0.5;
const FULL_NAME_STARTS_AT = 0.3;

const SEPARATORS = /[\s\u002d\u2013\u2014_/&+|]+/u;
const LEADING_MARKS = /^["'`“”‘’«»()[\]{}<>#@*.,:;!?¡¿\\~^=%$]+/u;
const FLAG = /^[\u{1F1E6}-\u{1F1FF}]{2}/u;
// Matches the first visible character with all that belongs to it: accents, variants, skin tones and tags, and any
// character that a joiner adds.
const EXTENDED =
  /^.(?:\u200d.|[\ufe00-\ufe0f\u0300-\u036f\u1ab0-\u1aff\u1dc0-\u1dff\u20d0-\u20ff\u{1F3FB}-\u{1F3FF}\u{E0020}-\u{E007F}])*/su;

export function firstGrapheme(text: string | null | undefined): string {
  const given = text ?? '';
  return (FLAG.exec(given) ?? EXTENDED.exec(given))?.[0] ?? '';
}

export function listInitials(name: unknown): string {
  const initials: string[] = [];
  for (const word of String(name ?? '')
    .trim()
    .split(SEPARATORS)) {
    const first = firstGrapheme(word.replace(LEADING_MARKS, ''));
    if (first) initials.push(first.toUpperCase());
    if (initials.length === MAX_INITIALS) break;
  }
  return initials.join('') || INITIALS_FALLBACK;
}

export function estimatedInitialsWidth(initials: string | null | undefined): number {
  return ESTIMATED_INITIAL_WIDTH * Math.max(1, [...(initials ?? '')].length);
}

export function expansionOf(expansion: ExpansionMap, id: string): number {
  'worklet';
  return clamp01(expansion[id] ?? 0);
}

export function blendExpansion(a: ExpansionMap, b: ExpansionMap, t: number): ExpansionMap {
  'worklet';
  if (t <= 0) return a;
  if (t >= 1) return b;
  const blend: ExpansionMap = {};
  for (const id in a) blend[id] = a[id] * (1 - t);
  for (const id in b) blend[id] = (blend[id] ?? 0) + b[id] * t;
  return blend;
}

/** Widens one pill to its full name, and at the same pace narrows those that were open at the start. */
export function selectionExpansion(toId: string | null | undefined, e0: ExpansionMap, progress: number): ExpansionMap {
  'worklet';
  const p = clamp01(progress);
  const expansion: ExpansionMap = {};
  for (const id in e0) {
    const left = e0[id] * (1 - p);
    if (left > 0) expansion[id] = left;
  }
  if (toId != null) expansion[toId] = clamp01((expansion[toId] ?? 0) + p);
  return expansion;
}

/** How far each pill is open while the highlight is at `head`, a fractional index into the order. */
export function filterExpansion(order: PillOrder, head: number, travel: Travel): ExpansionMap {
  'worklet';
  const last = order.length - 1;
  if (last < 0) return {};

  const h = Math.min(Math.max(head, 0), last);
  if (travel.to >= 0) {
    const span = travel.to - travel.head0;
    const v = span === 0 ? 1 : (h - travel.head0) / span;
    return selectionExpansion(order[Math.min(travel.to, last)], travel.e0, v);
  }

  const low = Math.floor(h);
  const expansion: ExpansionMap = { [order[low]]: 1 - (h - low) };
  if (h > low) expansion[order[low + 1]] = h - low;
  return expansion;
}

export function travelFrom(order: PillOrder, head: number, to: number, expand: ExpansionMap): Travel {
  'worklet';
  return { to, head0: Math.min(Math.max(head, 0), Math.max(order.length - 1, 0)), e0: expand };
}

/**
 * Whether the jump has reached its target. If a spring carries `head` beyond the target, the jump has reached it too.
 */
export function travelArrived(head: number, { to, head0 }: Travel): boolean {
  'worklet';
  if (to < 0) return false;
  return to === head0 || (head - head0) / (to - head0) >= 1;
}

export function geomComplete(geom: ShortGeom | null | undefined): geom is Required<ShortGeom> {
  'worklet';
  return !!geom && (geom.lead ?? -1) >= 0 && (geom.short ?? 0) > 0 && (geom.full ?? 0) > 0;
}

export function shortSlotWidth({ short, full }: Required<ShortGeom>, expansion: number): number {
  'worklet';
  return short + (full - short) * clamp01(expansion);
}

function shortPillWidth(geom: Required<ShortGeom>, expansion: number): number {
  'worklet';
  return geom.lead + shortSlotWidth(geom, expansion) + PILL_TRAIL_PAD;
}

export function shortInitialsOpacity(expansion: number): number {
  'worklet';
  return clamp01(1 - expansion / INITIALS_GONE_AT);
}

export function shortFullOpacity(expansion: number): number {
  'worklet';
  return clamp01((expansion - FULL_NAME_STARTS_AT) / (1 - FULL_NAME_STARTS_AT));
}

/** The boxes of all pills when short names are on. Null while a pill's width is still unknown. */
export function shortBarLayouts(
  order: PillOrder,
  measured: PillLayouts,
  geoms: ShortGeoms,
  expand: ExpansionMap,
): PillLayouts | null {
  'worklet';
  const first = measured[order[0]];
  if (!first) return null;

  let x = first.x;
  const layouts: PillLayouts = {};
  for (const id of order) {
    const geom = geoms[id];
    const width = geomComplete(geom) ? shortPillWidth(geom, expand[id] ?? 0) : measured[id]?.width;
    if (width === undefined) return null;
    layouts[id] = { x, width };
    x += width + PILL_GAP;
  }
  return layouts;
}

/** The boxes that all pills will have once only the pill `restId` shows its full name. */
export function shortRestLayouts(
  order: PillOrder,
  measured: PillLayouts,
  geoms: ShortGeoms,
  restId: string,
): PillLayouts | null {
  return shortBarLayouts(order, measured, geoms, { [restId]: 1 });
}
