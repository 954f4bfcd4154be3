// How far cells move, and the page scrolls, when completed rows fold away.

interface Row {
  id: string;
}

type Ids = ReadonlySet<string>;

const NO_IDS: Ids = new Set();

/** How far each row below folding ones moves up; rows that do not move are left out. */
export function collapseOffsets(
  rows: readonly Row[],
  foldingIds: Ids,
  rowHeight: number,
  inPlaceIds: Ids = NO_IDS,
): Map<string, number> {
  const offsets = new Map<string, number>();
  let folded = 0;
  for (const { id } of foldingIds.size ? rows : []) {
    if (folded && !inPlaceIds.has(id)) offsets.set(id, -folded * rowHeight);
    if (foldingIds.has(id)) folded++;
  }
  return offsets;
}

/** How far each row moves to its final place in `landedIds`; rows that do not move are left out. */
export function landingOffsets(
  rows: readonly Row[],
  landedIds: readonly string[],
  { foldingIds, inPlaceIds, rowHeight }: { foldingIds: Ids; inPlaceIds: Ids; rowHeight: number },
): Map<string, number> {
  const landedAt = new Map(landedIds.map((id, index) => [id, index]));
  const offsets = new Map<string, number>();
  let folded = 0;
  rows.forEach(({ id }, index) => {
    const slots = foldingIds.has(id) ? -folded : (landedAt.get(id) ?? index) - index;
    if (slots && !inPlaceIds.has(id)) offsets.set(id, slots * rowHeight);
    if (foldingIds.has(id)) folded++;
  });
  return offsets;
}

/**
 * The offset to scroll to if the page would be scrolled past its end once the rows are removed; null if it would not.
 */
export function collapseScrollTarget(list: {
  offset: number;
  contentHeight: number;
  viewport: number;
  removedHeight: number;
}): number | null {
  'worklet';
  const { offset, contentHeight, viewport, removedHeight } = list;
  if (!(viewport > 0) || !(removedHeight > 0)) return null;
  const end = Math.max(0, contentHeight - removedHeight - viewport);
  return offset > end ? end : null;
}
