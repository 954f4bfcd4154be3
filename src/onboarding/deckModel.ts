import { clamp01 } from '../lib/rubberBand';
// How texts, buttons and dots move between the onboarding pages. A position counts pages: 1.5 is halfway between the
// second and the third. An offset is the position relative to one page, positive once the pager has moved past it.

export const DOT = 7;
const DOT_GAP = 7;
/** The width of the current page's dot. */
export const PILL = 32;
/** The offset at which all text of a page has moved aside and faded out. */
const COPY_GONE_BY = 0.6;
/** A page's text fades out piece by piece, in at most this many steps. The last step takes all remaining pieces. */
const MAX_STAGGERED = 8;
/** The share of a page that the pager moves while one part of the text leaves. */
const ITEM_SPAN = 0.32;
const LABEL_GONE_BY = 0.6;
/** The pager must be this far on the way to a page with a secondary button (0 to 1) before that button appears. */
const SECONDARY_FROM = 0.35;
/** While the pager moves by a page, each end of the page indicator moves only for this share of the way. */
const WORM_LEAD = 0.65;
/** By which share a page's picture has shrunk when the pager is one page away from it. */
const DEPTH = 0.04;

export interface DotSlot {
  x: number;
  w: number;
}

/** A run of consecutive pages whose buttons have the same label. */
export interface LabelRun {
  label: string;
  from: number;
  to: number;
}

/** Interpolates between values that are given for each page. */
export function acrossPages(position: number, values: readonly number[]): number {
  'worklet';
  if (!(position > 0)) return values[0];
  if (position >= values.length - 1) return values[values.length - 1];

  const page = Math.floor(position);
  return values[page] + (values[page + 1] - values[page]) * (position - page);
}

/** How far one of the `count` parts of a page's text has left, 0 to 1. All have left at the offset `COPY_GONE_BY`. */
export function copyGone(offset: number, order: number, count: number, reduceMotion: boolean): number {
  'worklet';
  const away = Math.abs(offset);
  if (reduceMotion) return clamp01(away / COPY_GONE_BY);

  const staggered = Math.min(count, MAX_STAGGERED);
  const step = staggered > 1 ? (COPY_GONE_BY - ITEM_SPAN) / (staggered - 1) : 0;
  const lead = offset >= 0 ? order : count - 1 - order;
  return clamp01((away - Math.min(lead, staggered - 1) * step) / ITEM_SPAN);
}

export function copyOpacity(gone: number): number {
  'worklet';
  return clamp01(1 - 1.25 * gone);
}

/** -1 when the text of a page leaves to the left, 1 when it leaves to the right. */
export function copyDirection(offset: number): -1 | 1 {
  'worklet';
  return offset > 0 ? -1 : 1;
}

export function runOffset(position: number, from: number, to: number): number {
  'worklet';
  if (position > to) return position - to;
  return position < from ? position - from : 0;
}

export function labelGone(offset: number): number {
  'worklet';
  return clamp01(Math.abs(offset) / LABEL_GONE_BY);
}

export function secondaryShown(presence: number): number {
  'worklet';
  return clamp01((presence - SECONDARY_FROM) / (1 - SECONDARY_FROM));
}

interface DeckRoom {
  /** The height of everything below the text. */
  base: number;
  copyTop: number;
  copy: number;
  /** The height of the secondary button. On pages without that button, the card is shorter by this much. */
  room: number;
  presence: number;
}

export function deckHeight({ base, copyTop, copy, room, presence }: DeckRoom): number {
  'worklet';
  return base + copyTop + copy - (1 - presence) * room;
}

export function dotSlots(position: number, count: number): DotSlot[] {
  'worklet';
  const slots: DotSlot[] = [];
  let x = 0;
  for (let page = 0; page < count; page++) {
    const w = DOT + (PILL - DOT) * clamp01(1 - Math.abs(position - page));
    slots.push({ x, w });
    x += w + DOT_GAP;
  }
  return slots;
}

export function dotsWidth(count: number): number {
  return (count - 1) * (DOT + DOT_GAP) + PILL;
}

export function labelRuns(labels: readonly string[]): LabelRun[] {
  const runs: LabelRun[] = [];
  labels.forEach((label, page) => {
    const last = runs.at(-1);
    if (last?.label === label) last.to = page;
    else runs.push({ label, from: page, to: page });
  });
  return runs;
}

function smoothstep(share: number): number {
  'worklet';
  const u = clamp01(share);
  return u * u * (3 - 2 * u);
}

/**
 * The filled part of the page indicator. While a page rests, it shows the progress of the page's story in the page's
 * wide dot. On the way to the next page its right end moves first, and its left end follows.
 */
export function wormSpan(
  position: number,
  fills: readonly number[],
  count: number,
  reduceMotion: boolean,
): { left: number; right: number } {
  'worklet';
  const at = Math.min(Math.max(position, 0), count - 1);
  const slots = dotSlots(at, count);
  const end = (page: number) => slots[page].x + DOT + (slots[page].w - DOT) * clamp01(fills[page]);
  if (count < 2) return { left: slots[0].x, right: end(0) };

  const page = Math.min(Math.floor(at), count - 2);
  const t = at - page;
  const lead = reduceMotion ? t : smoothstep(t / WORM_LEAD);
  const trail = reduceMotion ? t : smoothstep((t - (1 - WORM_LEAD)) / WORM_LEAD);
  return {
    left: slots[page].x + (slots[page + 1].x - slots[page].x) * trail,
    right: end(page) + (end(page + 1) - end(page)) * lead,
  };
}

export function groundShown(position: number, page: number): number {
  'worklet';
  return page === 0 ? 1 : clamp01(position - (page - 1));
}

export function depthScale(offset: number): number {
  'worklet';
  return 1 - DEPTH * clamp01(Math.abs(offset));
}
