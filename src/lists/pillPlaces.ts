import { useMemo } from 'react';
import { type SharedValue, useDerivedValue } from 'react-native-reanimated';
import type { BarValues } from './barValues';
import { isUnderIndicator } from './pillLooks';
import { roomShiftFor } from './pillReorder';
import type { LiquidSpan, PillLayouts } from './slidingIndicator';

/** How far pills are moved aside, by pill id. A pill in its own place may be missing. */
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
 * Offsets and highlights of all pills, computed once from their boxes. While a pill's count dot grows, the boxes change
 * in every frame, but these values stay the same, so no pill has to update.
 */
export function usePillPlaces(input: PillPlacesInput) {
  const { pillLayoutsAnim, pillDrawnLayoutsAnim, indicatorSpanSV, dragTargetIndexSV } = input;
  const { pillOrderAnim, reorderActiveIdSV } = input.values;

  /** The offsets of all other pills while one pill leaves the bar. */
  const exitShiftsSV = useDerivedValue(() => {
    const atRest = pillLayoutsAnim.get();
    const drawn = pillDrawnLayoutsAnim.get();
    if (drawn === atRest) return NO_SHIFTS;
    const shifts: PillShifts = {};
    for (const id in drawn) if (atRest[id]) shifts[id] = drawn[id].x - atRest[id].x;
    return shifts;
  }, [pillLayoutsAnim, pillDrawnLayoutsAnim]);

  /** The offsets of all other pills while one pill is dragged; null without a drag. */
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

  /** The ids of the pills under the highlight, joined into one string, so that the same pills give an equal value. */
  const litPillsSV = useDerivedValue(() => {
    const layouts = pillDrawnLayoutsAnim.get();
    const span = indicatorSpanSV.get();
    const lit = pillOrderAnim.get().filter((id) => isUnderIndicator(layouts[id], span));
    return `${BETWEEN}${lit.join(BETWEEN)}${BETWEEN}`;
  }, [pillDrawnLayoutsAnim, indicatorSpanSV]);

  return useMemo(() => ({ exitShiftsSV, roomShiftsSV, litPillsSV }), [exitShiftsSV, roomShiftsSV, litPillsSV]);
}

export type PillPlaces = ReturnType<typeof usePillPlaces>;
