import type { Page } from 'playwright-core';

interface KeyTimes {
  /** Until the browser begins the frame that has the letter. */
  toFrame: number[];
  /** Until that frame has been laid out and painted. */
  toPaint: number[];
}

export async function typeText(page: Page, text: string): Promise<KeyTimes> {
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
  for (const letter of text) {
    await page.keyboard.down(letter);
    await page.waitForTimeout(50);
    await page.keyboard.up(letter);
    await page.waitForTimeout(30);
  }
  return page.evaluate(() => (globalThis as any).benchKeys);
}

export function report(what: string, times: number[]): number {
  const sorted = times.toSorted((a, b) => a - b);
  const at = (part: number) => sorted[Math.floor(part * (sorted.length - 1))];
  console.log(
    `${what}: median ${at(0.5).toFixed(1)} ms, 95 % ${at(0.95).toFixed(1)} ms, longest ${at(1).toFixed(1)} ms`,
  );
  return at(0.5);
}
