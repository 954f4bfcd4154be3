import { clamp01 } from '../lib/rubberBand';

// The pager's position as plain numbers, which any thread can compute in every frame.

const PAGE_SETTLED = 0.99;

/** The pager's position, counted in pages; 0 before the first layout. */
export function pagerPosition(offset: number, width: number): number {
  'worklet';
  return width > 0 ? offset / width : 0;
}

/** 1 while the page fills the screen, 0 from one page width away. */
export function pageShown(offset: number, width: number, page: number): number {
  'worklet';
  if (!(width > 0)) return page === 0 ? 1 : 0;
  return clamp01(1 - Math.abs(offset / width - page));
}

/** The index of the page that is nearest to the pager's offset. */
export function pageAt(offset: number, width: number, pageCount: number): number {
  'worklet';
  if (!(width > 0)) return 0;
  return Math.min(Math.max(Math.floor(offset / width + 0.5), 0), pageCount - 1);
}

export function pageSettled(shown: number): boolean {
  'worklet';
  return shown >= PAGE_SETTLED;
}
