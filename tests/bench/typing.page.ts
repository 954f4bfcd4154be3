import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { appShown, type Phone, startPhone, startServer } from '../flows/browser';
import { fillDays, SLOWED, slowDown } from './frames';

const FRAME_MS = 16.7;
const TASKS = 200;
const TEXT = 'Call the dentist and ask for a time on Thursday';

let server: Awaited<ReturnType<typeof startServer>>;
let phone: Phone;

beforeAll(async () => {
  server = await startServer();
  phone = await startPhone();
});

afterAll(async () => {
  await phone.close();
  await server.stop();
});

interface KeyTimes {
  /** Until the browser begins the frame that has the letter. */
  toFrame: number[];
  /** Until that frame has been laid out and painted. */
  toPaint: number[];
}

async function typeText(page: Page, text: string): Promise<KeyTimes> {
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

function report(what: string, times: number[]): number {
  const sorted = times.toSorted((a, b) => a - b);
  const at = (part: number) => sorted[Math.floor(part * (sorted.length - 1))];
  console.log(
    `${what}: median ${at(0.5).toFixed(1)} ms, 95 % ${at(0.95).toFixed(1)} ms, longest ${at(1).toFixed(1)} ms`,
  );
  return at(0.5);
}

test('the next frame after a key has its letter', async () => {
  const page = await phone.open(`${server.address}/?test`);
  await fillDays(page, 1, TASKS);
  await page.reload();
  await appShown(page);
  await page.getByRole('textbox', { name: 'New task' }).tap();
  await page.waitForTimeout(1000);
  await slowDown(phone, page);

  const { toFrame, toPaint } = await typeText(page, TEXT);
  console.log(`${TEXT.length} keys on a day with ${TASKS} tasks, processor slowed ${SLOWED} times`);
  const median = report('from a key to the frame with its letter', toFrame);
  report('until that frame is painted', toPaint);
  expect(toPaint).toHaveLength(TEXT.length);
  expect(median).toBeLessThan(FRAME_MS);
});
