import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { appShown, type Phone, startPhone, startServer } from '../flows/browser';
import { fillDays, SLOWED, slowDown } from './frames';

const FRAME_MS = 16.7;
const TASKS = 200;
const TEXT = 'Paskambinti odontologui ir paklausti, ar dar yra laiko ketvirtadienį';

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

/** For each key the time from its press until the frame that shows its letter has been handed over. */
async function typeText(page: Page, text: string): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = [];
    const { port1, port2 } = new MessageChannel();
    let pressedAt = 0;
    port1.onmessage = () => times.push(performance.now() - pressedAt);
    addEventListener('keydown', ({ timeStamp }) => (pressedAt = timeStamp), true);
    // The first task after a frame's callbacks runs when the frame has been laid out and painted.
    addEventListener('input', () => requestAnimationFrame(() => port2.postMessage(null)), true);
    Object.assign(globalThis, { benchKeys: times });
  });
  for (const letter of text) {
    await page.keyboard.type(letter);
    await page.waitForTimeout(60);
  }
  return page.evaluate(() => (globalThis as any).benchKeys);
}

test('a letter is on the screen within a frame of its key', async () => {
  const page = await phone.open(`${server.address}/?test`);
  await fillDays(page, 1, TASKS);
  await page.reload();
  await appShown(page);
  await page.getByRole('textbox', { name: 'New task' }).tap();
  await page.waitForTimeout(1000);
  await slowDown(phone, page);

  const times = (await typeText(page, TEXT)).sort((a, b) => a - b);
  const at = (part: number) => times[Math.floor(part * (times.length - 1))];
  console.log(
    `${times.length} keys on a day with ${TASKS} tasks, processor slowed ${SLOWED} times: ` +
      `median ${at(0.5).toFixed(1)} ms, 95 % ${at(0.95).toFixed(1)} ms, longest ${at(1).toFixed(1)} ms`,
  );
  expect(times).toHaveLength(TEXT.length);
  expect(at(0.5)).toBeLessThan(FRAME_MS);
});
