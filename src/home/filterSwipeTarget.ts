import { clamp } from '../lib/rubberBand';

/** A slow swipe switches to the next filter once the finger has travelled this far, much less than half a page. */
const FILTER_SWITCH_BIAS_PX = 70;

/**
 * The index of the filter that a swipe lands on. A negative `velocityX`, a swipe to the left, leads to a higher index.
 */
export function resolveFilterTarget(
  progress: number,
  baseIdx: number,
  maxIdx: number,
  velocityX: number,
  flingVel: number,
  pageSize: number,
): number {
  'worklet';
  let target: number;
  if (Math.abs(velocityX) > flingVel) target = velocityX < 0 ? Math.ceil(progress) : Math.floor(progress);
  else {
    const bias = 0.5 - FILTER_SWITCH_BIAS_PX / pageSize;
    target = Math.round(progress > baseIdx ? progress + bias : progress - bias);
  }
  return clamp(target, 0, maxIdx);
}

export interface FilterSeat {
  id: string | number;
  index: number;
}

/** True when the same filter has only moved to another index, so that the indicator must jump there, not slide. */
export function rebasesFilterIndicator(
  previous: FilterSeat | null | undefined,
  id: string | number | null | undefined,
  index: number,
): boolean {
  return !!previous && id != null && previous.id === id && previous.index !== index;
}
