/** How much of the release velocity counts as travel, in seconds. */
const PROJECTION_SECONDS = 0.15;

/**
 * Where a released sheet settles: the nearest of its resting drops, or `closed`. Drops are measured down from the
 * sheet's highest place.
 */
export function sheetRestFor(drop: number, velocity: number, rests: number[], closed: number): number {
  'worklet';
  const projected = drop + velocity * PROJECTION_SECONDS;
  let nearest = closed;
  for (const rest of rests) {
    if (Math.abs(rest - projected) <= Math.abs(nearest - projected)) nearest = rest;
  }
  return nearest;
}
