/** How long a released sheet is assumed to go on at its velocity, to find out where it should settle. */
const PROJECTION_SECONDS = 0.15;

/** Where a released sheet settles: the nearest of `rests`, or `closed`. All are distances below its highest place. */
export function sheetRestFor(drop: number, velocity: number, rests: number[], closed: number): number {
  'worklet';
  const projected = drop + velocity * PROJECTION_SECONDS;
  let nearest = closed;
  for (const rest of rests) {
    if (Math.abs(rest - projected) <= Math.abs(nearest - projected)) nearest = rest;
  }
  return nearest;
}
