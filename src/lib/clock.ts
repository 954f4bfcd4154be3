const { performance } = globalThis as unknown as { performance: { now(): number } };

/** Milliseconds, with a fraction, on a clock that never goes back. */
export function monotonicNow(): number {
  return performance.now();
}
