import { useCallback, useMemo, useRef, useState } from 'react';
import { makeMutable } from 'react-native-reanimated';
import type { PillInks } from './pillMarks';
import { PILL_GAP, type PillLayouts, type PillOrder } from './slidingIndicator';

/** How far the row of pills starts inside the scrolled content. */
export const ROW_INSET = 8;
export const PILL_HEIGHT = 44;
export const PILL_MARGIN = PILL_GAP / 2;

/** The animated values that the pills, the highlight under them, and the marks at the bar's ends share. */
function makeBarValues(activeIndex: number, isReordering: boolean) {
  return {
    /** Goes from 0 to 1 as the bar turns from a filter into the picker for an item's list. */
    selectorMode: makeMutable(0),
    /** The id of the list that is picked for the item being written or edited. */
    selectorActiveIdSV: makeMutable<string | null>(null),
    activeFilterIndexAnim: makeMutable(activeIndex),
    activePillPressScale: makeMutable(1),

    pillOrderAnim: makeMutable<PillOrder>([]),
    /** The measured boxes of the pills. */
    pillLayoutsAnim: makeMutable<PillLayouts>({}),

    scrollOffsetAnim: makeMutable(0),
    scrollViewWidthAnim: makeMutable(0),
    /** 1 while the user drags the bar. */
    barDragSV: makeMutable(0),
    /** The number of overdue tasks by list. "All" is left out, as its tasks would count twice. */
    overdueMapAnim: makeMutable<Record<string, number>>({}),
    inksAnim: makeMutable<PillInks>({}),

    reorderScrimSV: makeMutable(isReordering ? 1 : 0),
    reorderModeSV: makeMutable(0),
    /** The id of the pill that is being dragged, or still settling after its drop. Only one pill moves at a time. */
    reorderActiveIdSV: makeMutable<string | null>(null),
    dragTranslateXSV: makeMutable(0),
    dragStartScrollSV: makeMutable(0),
    /** The index at which the pill was dropped; −1 while no dropped pill is settling. */
    dragSettleIndexSV: makeMutable(-1),
  };
}

export type BarValues = ReturnType<typeof makeBarValues>;

export function useBarValues(activeIndex: number, isReordering: boolean): BarValues {
  return useState(() => makeBarValues(activeIndex, isReordering))[0];
}

/** Computes where each pill lies from the widths alone. Pills after an unmeasured one get no box yet. */
export function boxesInRow(order: PillOrder, widths: Readonly<Record<string, number>>): PillLayouts {
  const boxes: PillLayouts = {};
  let x = PILL_MARGIN;
  for (const id of order) {
    const width = widths[id];
    if (width === undefined) break;
    boxes[id] = { x, width };
    x += width + PILL_GAP;
  }
  return boxes;
}

/**
 * The measured boxes of the pills on the screen. Not every platform reports the layout of a view that has only moved,
 * so all positions are recomputed whenever a width or the order changes.
 */
export function usePillBoxes({ pillLayoutsAnim }: BarValues) {
  const widths = useRef<Record<string, number>>({});
  const boxes = useRef<PillLayouts>({});
  const order = useRef<PillOrder>([]);

  const place = useCallback(() => {
    boxes.current = boxesInRow(order.current, widths.current);
    pillLayoutsAnim.set(boxes.current);
  }, [pillLayoutsAnim]);

  return useMemo(
    () => ({
      measured: () => boxes.current,
      setOrder(shown: PillOrder) {
        order.current = shown;
        place();
      },
      setWidth(id: string, width: number) {
        if (widths.current[id] === width) return;
        widths.current[id] = width;
        place();
      },
      replace(next: PillLayouts) {
        widths.current = Object.fromEntries(Object.entries(next).map(([id, { width }]) => [id, width]));
        boxes.current = next;
        pillLayoutsAnim.set(next);
      },
    }),
    [place, pillLayoutsAnim],
  );
}

export type PillBoxes = ReturnType<typeof usePillBoxes>;
