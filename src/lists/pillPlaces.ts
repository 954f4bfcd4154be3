import { useMemo } from 'react';
import { type SharedValue, useDerivedValue } from 'react-native-reanimated';
import type { BarValues } from './barValues';
import { isUnderIndicator } from './pillLooks';
import { roomShiftFor } from './pillReorder';
import type { LiquidSpan, PillLayouts } from './slidingIndicator';

/** By the text of the pill's id; a pill that stands in its box has none. */
export type PillShifts = Record<string, number>;

const NO_SHIFTS: PillShifts = {};
const BETWEEN = '|';

export function isLit(litPills: string, id: string): boolean {
  'worklet';
  return litPills.includes(`${BETWEEN}${id}${BETWEEN}`);
}

interface PillPlacesInput {
  values: BarValues;
  pillLayoutsAnim: SharedValue<PillLayouts>;
  pillDrawnLayoutsAnim: SharedValue<PillLayouts>;
  indicatorSpanSV: SharedValue<LiquidSpan | null>;
  dragTargetIndexSV: SharedValue<number>;
}

/**
 * What the boxes mean for each pill, worked out once for all of them. Boxes change in every frame while a counter grows;
 * these values do not, and so no pill has anything to do.
 */
export function usePillPlaces(input: PillPlacesInput) {
  const { pillLayoutsAnim, pillDrawnLayoutsAnim, indicatorSpanSV, dragTargetIndexSV } = input;
  const { pillOrderAnim, reorderActiveIdSV } = input.values;

  /** While another pill leaves. */
  const exitShiftsSV = useDerivedValue(() => {
    const atRest = pillLayoutsAnim.get();
    const drawn = pillDrawnLayoutsAnim.get();
    if (drawn === atRest) return NO_SHIFTS;
    const shifts: PillShifts = {};
    for (const id in drawn) if (atRest[id]) shifts[id] = drawn[id].x - atRest[id].x;
    return shifts;
  }, [pillLayoutsAnim, pillDrawnLayoutsAnim]);

  /** While another pill is dragged. */
  const roomShiftsSV = useDerivedValue(() => {
    const activeId = reorderActiveIdSV.get();
    if (activeId === null) return null;
    const order = pillOrderAnim.get();
    const drag = { order, layouts: pillLayoutsAnim.get(), activeId };
    const shifts: PillShifts = {};
    order.forEach((id, index) => {
      shifts[id] = roomShiftFor(drag, index, dragTargetIndexSV.get());
    });
    return shifts;
  }, [pillLayoutsAnim, dragTargetIndexSV]);

  /** The pills under the indicator: a text, so that the same ones are the same value. */
  const litPillsSV = useDerivedValue(() => {
    const layouts = pillDrawnLayoutsAnim.get();
    const span = indicatorSpanSV.get();
    const lit = pillOrderAnim.get().filter((id) => isUnderIndicator(layouts[id], span));
    return `${BETWEEN}${lit.join(BETWEEN)}${BETWEEN}`;
  }, [pillDrawnLayoutsAnim, indicatorSpanSV]);

  return useMemo(() => ({ exitShiftsSV, roomShiftsSV, litPillsSV }), [exitShiftsSV, roomShiftsSV, litPillsSV]);
}

export type PillPlaces = ReturnType<typeof usePillPlaces>;
