/** A scroll offset halfway between two rows counts as the next row. */
export function indexForOffset(offset: number, rowHeight: number, count: number): number {
  if (!rowHeight || count <= 0) return 0;
  return Math.min(count - 1, Math.max(0, Math.floor(offset / rowHeight + 0.5)));
}

export function offsetForIndex(index: number, rowHeight: number): number {
  return index * rowHeight;
}

/** A row's distance from the middle, counted in rows; negative above it. */
export function rowDistanceFromCenter(index: number, offset: number, rowHeight: number): number {
  return rowHeight ? index - offset / rowHeight : 0;
}

/** The blank rows above and below the values, which let the first and the last reach the middle. */
export function padCountFor(visibleRows: number): number {
  return Math.floor(visibleRows / 2);
}

export function buildValues(from: number, to: number, step = 1): number[] {
  return Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step);
}
