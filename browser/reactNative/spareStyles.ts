import { whenStill } from '../../src/lib/idle';

/** Compiling styles begins this late: the first screen is drawn by then, and the browser has cached the app's code. */
const BEGIN_AFTER_MS = 4000;
/** Compiling styles pauses after this long, so that a touch never waits longer than a frame. */
const TURN_MS = 8;

/**
 * Every new CSS rule makes the browser recalculate all styles. So that no touch has to wait for that, styles that are
 * not used yet are compiled ahead, while nothing moves.
 */
export function readyInSpareTime<Style>(ready: (style: Style) => void): (style: Style) => void {
  const waiting: Style[] = [];
  let isBegun = false;
  const begin = (after: number) => {
    isBegun = true;
    whenStill(work, { after });
  };
  function work(): void {
    const endsAt = performance.now() + TURN_MS;
    while (waiting.length && performance.now() < endsAt) ready(waiting.shift()!);
    isBegun = false;
    if (waiting.length) begin(0);
  }
  return (style) => {
    waiting.push(style);
    if (!isBegun) begin(BEGIN_AFTER_MS);
  };
}
