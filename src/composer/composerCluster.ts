import { MIN_WRAPPER_HEIGHT } from '../ui/uiConstants';
import { COMPOSER_CONTROL_BOX } from './growthMetrics';

// The controls at the pill's right end: clear, quick action and plus.

export const TRAILING_BOX = COMPOSER_CONTROL_BOX;
/** Centres a control's box in a pill of one line. */
export const CONTROL_INSET = (MIN_WRAPPER_HEIGHT - COMPOSER_CONTROL_BOX) / 2;
export const TRAILING_GAP = 4;
const TRAILING_STEP = TRAILING_BOX + TRAILING_GAP;
export const CLUSTER_END = CONTROL_INSET;
export const PLUS_RIGHT = CONTROL_INSET;
export const QUICK_RIGHT = CONTROL_INSET + TRAILING_STEP;

/** The width for the plus and the quick action at the pill's end. The quick action never shows without the plus. */
export function clusterReserve({ plus, quick }: { plus: boolean; quick: boolean }): number {
  'worklet';
  return CLUSTER_END + (plus ? TRAILING_BOX : 0) + (plus && quick ? TRAILING_STEP : 0);
}

/** The CSS `right` of the hidden clear button. It waits in the place that it will have once the user writes. */
export function clearParkRight({ plus, quickAhead }: { plus: boolean; quickAhead: boolean }): number {
  if (plus) return TRAILING_GAP;
  return quickAhead ? 2 * TRAILING_STEP : TRAILING_STEP;
}

export function draftClusterWidth({ clear, plus, quick }: { clear: boolean; plus: boolean; quick: boolean }): number {
  const clearWidth = clear ? TRAILING_BOX + (plus || quick ? TRAILING_GAP : 0) : 0;
  return clearWidth + clusterReserve({ plus, quick });
}

interface PillRow {
  row: number;
  lead: number;
  cluster: number;
  clearance: number;
}

/** The greatest width of a text that fits beside the controls; 0 until the row has been measured. */
export function inlineWidthFor({ row, lead, cluster, clearance }: PillRow): number {
  return row > 0 ? Math.max(0, Math.floor(row - lead - cluster - clearance)) : 0;
}
