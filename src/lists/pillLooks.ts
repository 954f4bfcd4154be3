import { interpolateColor } from 'react-native-reanimated';
import type { PillBox, Span } from './slidingIndicator';

export const PILL_PRESS_SCALE = 1.07;
export const PILL_SHAKE_OFFSETS = [-6, 5, -4, 3, -2, 0];
const PILL_EXIT_FADE_END = 0.6;
const PILL_EXIT_SCALE = 0.5;
/** Opacity of the layer that fades pills while they cannot be picked. */
export const DISABLED_PILL_FADE = 0.6;

/** The look of a pill that is leaving. `progress` may exceed 1, since a spring drives it. */
export function pillExitLook(progress: number, reduceMotion: boolean) {
  'worklet';
  const p = Math.min(Math.max(progress, 0), 1);
  if (reduceMotion) return { opacity: 1 - p, scale: 1 };
  return { opacity: 1 - Math.min(p / PILL_EXIT_FADE_END, 1), scale: 1 - (1 - PILL_EXIT_SCALE) * p };
}

/** Whether the highlight of the active filter covers more than half of a pill. */
export function isUnderIndicator(box: PillBox | undefined, span: Span | null): boolean {
  'worklet';
  if (!box?.width || !span) return false;
  const shared = Math.min(box.x + box.width, span.x + span.w) - Math.max(box.x, span.x);
  return shared / box.width > 0.5;
}

interface LabelColors {
  rest: string;
  active: string;
  /** Whether the highlight of the active filter lies under the pill. */
  isActive: boolean;
  /** Whether this pill's list is picked for the item being written or edited. */
  isPicked: boolean;
  selectorMode: number;
}

export function pillLabelColor({ rest, active, isActive, isPicked, selectorMode }: LabelColors): string {
  'worklet';
  const inFilter = isActive ? active : rest;
  const inPicker = isPicked ? active : rest;
  if (inFilter === inPicker || selectorMode < 0.01) return inFilter;
  if (selectorMode > 0.99) return inPicker;
  return interpolateColor(selectorMode, [0, 1], [inFilter, inPicker]);
}
