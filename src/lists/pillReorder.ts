import { PILL_GAP, type PillLayouts, type PillOrder } from './slidingIndicator';

// Dragging a pill to another place. Places are indexes into the order of all pills; the All pill at 0 never moves.

interface PillDrag {
  order: PillOrder;
  layouts: PillLayouts;
  activeId: string | null;
}

/** The index over which the middle of the dragged pill lies; −1 without a drag. `travel` is how far it was dragged. */
export function dropIndexFor({ order, layouts, activeId }: PillDrag, travel: number): number {
  'worklet';
  const from = activeId === null ? -1 : order.indexOf(activeId);
  const box = from < 1 ? undefined : layouts[order[from]];
  if (!box) return -1;

  const middle = box.x + box.width / 2 + travel;
  let to = from;
  for (let k = from + 1; k < order.length; k++) {
    const other = layouts[order[k]];
    if (!other) continue;
    if (middle <= other.x + other.width / 2) break;
    to = k;
  }
  if (to !== from) return to;
  for (let k = from - 1; k >= 1; k--) {
    const other = layouts[order[k]];
    if (!other) continue;
    if (middle >= other.x + other.width / 2) break;
    to = k;
  }
  return to;
}

/** How far a pill at rest moves aside for the dragged one. */
export function roomShiftFor({ order, layouts, activeId }: PillDrag, index: number, dropIndex: number): number {
  'worklet';
  const from = activeId === null ? -1 : order.indexOf(activeId);
  const box = from < 1 ? undefined : layouts[order[from]];
  if (!box || dropIndex < 1 || index < 1) return 0;

  const room = box.width + PILL_GAP;
  if (from < index && index <= dropIndex) return -room;
  return dropIndex <= index && index < from ? room : 0;
}

/** The distance from the dragged pill's old place to its new one. */
export function restTravelFor({ order, layouts, activeId }: PillDrag, dropIndex: number): number {
  'worklet';
  const from = activeId === null ? -1 : order.indexOf(activeId);
  if (from < 1 || dropIndex < 1) return 0;

  let travel = 0;
  const step = dropIndex > from ? 1 : -1;
  for (let k = from; k !== dropIndex; ) {
    k += step;
    const box = layouts[order[k]];
    if (box) travel += step * (box.width + PILL_GAP);
  }
  return travel;
}
