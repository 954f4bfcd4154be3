import { device } from '../platform/device';
import type { Subscription } from '../platform/utils';

const waiting: Array<() => void> = [];
/** There while a frame is awaited. */
let leaving: Subscription | null = null;

const afterFrame = (run: () => void) => requestAnimationFrame(() => setTimeout(run));

function runNext(): void {
  try {
    waiting.shift()?.();
  } finally {
    if (waiting.length) afterFrame(runNext);
    else {
      leaving?.remove();
      leaving = null;
    }
  }
}

/** Before whatever must find the page as the touches so far have left it. */
export function finishAnswers(): void {
  for (const run of waiting.splice(0)) run();
}

/**
 * For what a page does about a touch that the list has answered already: it follows the frame in which the row shows it, so
 * that neither makes the other late. Each finds the page as the one before has left it. Before the app leaves the screen
 * all is done.
 */
export function afterLook(run: () => void): void {
  const { lifecycle } = device();
  if (lifecycle.current() !== 'active') {
    run();
    return;
  }
  waiting.push(run);
  if (leaving) return;
  leaving = lifecycle.onChange((state) => {
    if (state !== 'active') finishAnswers();
  });
  afterFrame(runNext);
}
