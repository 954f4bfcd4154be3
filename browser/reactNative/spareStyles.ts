import { whenStill } from '../../src/lib/idle';

/** By then the first picture is there, and the browser has kept the compiled code for the next start. */
const BEGIN_AFTER_MS = 4000;
/** A touch that comes meanwhile waits no longer than for a frame. */
const TURN_MS = 8;

/**
 * A new rule in the page's style sheet has the browser recalculate all styles, which the first touch of each kind would
 * pay for. So the styles that nothing has needed so far are made ready while nothing moves.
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
