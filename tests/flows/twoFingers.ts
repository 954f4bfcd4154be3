import type { CDPSession } from 'playwright-core';

const STEP_MS = 8;

/** Two fingers side by side around a point; `span` is how far they are apart. */
export function twoFingers(session: CDPSession, [x, y]: [x: number, y: number]) {
  let span = 0;
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd') =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchEnd' ? [] : [-0.5, 0.5].map((side, id) => ({ x: x + side * span, y, id })),
    });
  return {
    async down(at: number): Promise<void> {
      span = at;
      await send('touchStart');
    },
    /** A step at a time, as a digitizer reports it. */
    async spreadTo(to: number, steps = 20): Promise<void> {
      const from = span;
      for (let step = 1; step <= steps; step++) {
        span = from + ((to - from) * step) / steps;
        await send('touchMove');
        await new Promise((resolve) => setTimeout(resolve, STEP_MS));
      }
    },
    up: () => send('touchEnd'),
  };
}

/** Two thumbs that tap two places, one a moment after the other. */
export async function tapTogether(session: CDPSession, places: Array<[x: number, y: number]>): Promise<void> {
  const touchPoints = places.map(([x, y], id) => ({ x, y, id }));
  const send = (type: 'touchStart' | 'touchEnd', down: typeof touchPoints) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: down });
  // Told of one by one, the first is a hold on a busy machine.
  await Promise.all([
    send('touchStart', touchPoints.slice(0, 1)),
    send('touchStart', touchPoints),
    send('touchEnd', touchPoints.slice(1)),
    send('touchEnd', []),
  ]);
}
