const RUBBER_BAND_K = 0.55;

/**
 * How far content moves when the finger pulls it `overshoot` past its end. The distance approaches `dimension` and
 * never reaches it.
 */
export function rubberBand(overshoot: number, dimension: number): number {
  'worklet';
  if (overshoot <= 0) return 0;
  return (1 - 1 / ((overshoot * RUBBER_BAND_K) / dimension + 1)) * dimension;
}

/** The slope of `rubberBand` at `overshoot`: the content moves at the finger's velocity multiplied by this. */
export function rubberBandSlope(overshoot: number, dimension: number): number {
  'worklet';
  if (overshoot < 0) return 1;
  const d = (overshoot * RUBBER_BAND_K) / dimension + 1;
  return RUBBER_BAND_K / (d * d);
}

export function clamp(value: number, low: number, high: number): number {
  'worklet';
  return Math.min(high, Math.max(low, value));
}

/** Returns 0 for NaN. */
export function clamp01(value: number): number {
  'worklet';
  return value > 0 ? Math.min(value, 1) : 0;
}
