import type { Page } from 'playwright-core';
import { withPace } from './frames';
import { slownessText } from './machinePace';

/** As they were measured. */
interface KeyTimes {
  /** Until the browser begins the frame that has the letter. */
  toFrame: number[];
  /** Until that frame has been laid out and painted. */
  toPaint: number[];
}

interface PacedKeyTimes extends KeyTimes {
  /** Than the machine of the limits, meanwhile. */
  slower: number;
}

const RUNS = 3;

const within = (times: number[], part: number) =>
  times.toSorted((a, b) => a - b)[Math.floor(part * (times.length - 1))];

async function typeOnce(page: Page, text: string): Promise<PacedKeyTimes> {
  const [times, slower] = await withPace(page, async (): Promise<KeyTimes> => {
    for (const letter of text) {
      await page.keyboard.down(letter);
      await page.waitForTimeout(50);
      await page.keyboard.up(letter);
      await page.waitForTimeout(30);
    }
    return page.evaluate(() => {
      const { toFrame: frames, toPaint: paints } = (globalThis as any).benchKeys;
      return { toFrame: frames.splice(0), toPaint: paints.splice(0) };
    });
  });
  return { ...times, slower };
}

/** Some times over, and the best of them: the machine itself stands still now and then. */
export async function typeText(page: Page, text: string): Promise<PacedKeyTimes> {
  await page.evaluate(() => {
    const times: KeyTimes = { toFrame: [], toPaint: [] };
    let pressedAt = 0;
    const sincePress = () => performance.now() - pressedAt;
    const { scheduler } = globalThis as any;
    addEventListener('keydown', ({ timeStamp }) => (pressedAt = timeStamp), true);
    addEventListener(
      'input',
      () =>
        requestAnimationFrame(() => {
          times.toFrame.push(sincePress());
          // The first task after a frame's callbacks runs when the frame has been painted.
          scheduler.postTask(() => times.toPaint.push(sincePress()), { priority: 'user-blocking' });
        }),
      true,
    );
    Object.assign(globalThis, { benchKeys: times });
  });
  const runs: PacedKeyTimes[] = [];
  for (let run = 0; run < RUNS; run++) runs.push(await typeOnce(page, text));
  return runs.toSorted((a, b) => within(a.toFrame, 0.5) - within(b.toFrame, 0.5))[0];
}

export function report(what: string, times: number[], slower: number): number {
  const [median, slow, longest] = [0.5, 0.95, 1].map((part) => within(times, part));
  console.log(
    `${what}: median ${median.toFixed(1)} ms, 95 % ${slow.toFixed(1)} ms, longest ${longest.toFixed(1)} ms (${slownessText(slower)})`,
  );
  return median;
}
