import type { CDPSession, Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { type Phone, startPhone, startServer } from '../flows/browser';
import { pageSlowness, slownessText } from './machinePace';

/** A phone's processor, against the one that runs this. */
export const SLOWED = 4;

/** What moves evenly is measured at 50 to 60, also the same build a minute later. */
const FRAMES_PER_SECOND = 45;

/** As they were measured. */
export interface Frames {
  perSecond: number;
  longestMs: number;
  /** Than the machine of the limits, meanwhile. This one can be twice as slow as a moment before. */
  slower: number;
}

export const framesText = ({ perSecond, longestMs, slower }: Frames) =>
  `${perSecond.toFixed(1)} frames/s, longest ${longestMs.toFixed(0)} ms (${slownessText(slower)})`;

export function expectEven({ perSecond, slower }: Frames, what?: string): void {
  expect(perSecond, what).toBeGreaterThan(FRAMES_PER_SECOND / slower);
}

/**
 * A phone of its own and the service that it talks to, which `fill` may give its first accounts; both are gone when the
 * test has ended.
 */
export async function startBench(fill?: (dataFolder: string) => unknown): Promise<{ phone: Phone; address: string }> {
  const { address, stop } = await startServer({ fill });
  const phone = await startPhone();
  // Nobody reads a phone's console. Here each line would reach the test with its whole stack, in the middle of a frame.
  await phone.context.addInitScript(() => Object.assign(console, { log() {}, info() {}, debug() {} }));
  onTestFinished(async () => {
    await phone.close();
    await stop();
  });
  return { phone, address };
}

export async function slowDown(phone: Phone, page: Page): Promise<CDPSession> {
  const session = await phone.context.newCDPSession(page);
  // A phone does not clear away what earlier starts have left while its user turns pages.
  await session.send('HeapProfiler.collectGarbage');
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
  return session;
}

/** One finger from a place to another, a step at a time as a digitizer reports it. */
export async function swipe(
  session: CDPSession,
  from: [number, number],
  to: [number, number],
  steps = 8,
): Promise<void> {
  const at = (part: number) => [{ x: from[0] + (to[0] - from[0]) * part, y: from[1] + (to[1] - from[1]) * part }];
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) });
  for (let step = 1; step <= steps; step++) {
    await session.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(step / steps) });
    await new Promise((resolve) => setTimeout(resolve, 8));
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/**
 * Flings through what scrolls under a finger, mostly down. The scroll gesture of Chromium's own protocol moves a finger that
 * scrolls nothing.
 */
export async function flingThrough(page: Page, session: CDPSession): Promise<void> {
  await page.evaluate(() => {
    const places = new Map<EventTarget | null, number>();
    Object.assign(globalThis, { benchScrolled: 0 });
    const note = ({ target }: Event) => {
      const { scrollTop } = target as Element;
      (globalThis as any).benchScrolled += Math.abs(scrollTop - (places.get(target) ?? 0));
      places.set(target, scrollTop);
    };
    document.addEventListener('scroll', note, { capture: true });
  });
  for (const way of [-400, -400, 400, -400, -400, 400]) {
    await swipe(session, [200, 450 - way / 2], [200, 450 + way / 2]);
    await page.waitForTimeout(500);
  }
  const scrolled = await page.evaluate(() => (globalThis as any).benchScrolled);
  expect(scrolled, 'pixels scrolled').toBeGreaterThan(2000);
}

/** What `work` gives, and how many times slower than on the machine of the limits the page was meanwhile. */
export async function withPace<Given>(
  page: Page,
  work: () => Promise<Given>,
  slowed = SLOWED,
): Promise<[Given, slower: number]> {
  const before = await pageSlowness(page);
  const given = await work();
  return [given, Math.max(1, (before + (await pageSlowness(page))) / 2 / slowed)];
}

/** The frames that the page draws while `work` runs. */
export async function countFrames(page: Page, work: () => Promise<void>): Promise<Frames> {
  const [frames, slower] = await withPace(page, async (): Promise<number[]> => {
    await page.evaluate(() => {
      const drawn: number[] = [];
      Object.assign(globalThis, { benchFrames: drawn });
      const note = (at: number) => {
        drawn.push(at);
        if ((globalThis as any).benchFrames === drawn) requestAnimationFrame(note);
      };
      requestAnimationFrame(note);
    });
    await work();
    return page.evaluate(() => {
      const taken = (globalThis as any).benchFrames;
      (globalThis as any).benchFrames = null;
      return taken;
    });
  });
  const gaps = frames.slice(1).map((at, index) => at - frames[index]);
  const length = frames.at(-1)! - frames[0];
  return { perSecond: (gaps.length * 1000) / length, longestMs: Math.max(...gaps), slower };
}

/** For what takes long: the means of its pieces, and the longest frame of most of them. */
export async function countPieces(page: Page, count: number, work: () => Promise<void>): Promise<Frames> {
  const pieces: Frames[] = [];
  for (let piece = 0; piece < count; piece++) pieces.push(await countFrames(page, work));
  const longest = pieces.map(({ longestMs }) => longestMs).sort((a, b) => a - b);
  const mean = (key: keyof Frames) => pieces.reduce((sum, piece) => sum + piece[key], 0) / count;
  return { perSecond: mean('perSecond'), longestMs: longest[Math.floor(count / 2)], slower: mean('slower') };
}

/** The machine itself stands still now and then. What the app does too slowly comes in each run. */
export const bestOf = (runs: readonly Frames[]): Frames => runs.toSorted((a, b) => b.perSecond - a.perSecond)[0];

/** The middles of the open tasks' boxes in view, from top to bottom. */
export const openBoxes = (page: Page): Promise<Array<{ x: number; y: number }>> =>
  page.evaluate(() =>
    [...document.querySelectorAll('[role=checkbox][aria-checked=false]')]
      .map((box) => box.getBoundingClientRect())
      .filter(({ left, right, top, bottom }) => left >= 0 && right < innerWidth && top > 220 && bottom < 700)
      .map(({ left, right, top, bottom }) => ({ x: (left + right) / 2, y: (top + bottom) / 2 }))
      .sort((a, b) => a.y - b.y),
  );

/** How long a finger that taps is on the screen. */
const TAP_MS = 60;

/** Ticks the third open task in view, some times over. */
export async function completeTasks(page: Page, count: number): Promise<void> {
  const session = await page.context().newCDPSession(page);
  for (let done = 0; done < count; done++) {
    const { x, y } = (await openBoxes(page))[2];
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
    await page.waitForTimeout(TAP_MS);
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await page.waitForTimeout(900);
  }
  await session.detach();
}

/** Rows as SQL makes them, `perDay` on each day from today on; opened by the reload that follows. */
export async function fillDays(page: Page, days: number, perDay: number): Promise<void> {
  await page.evaluate(
    async ([dayCount, taskCount]) => {
      const { getDb, stored } = (globalThis as any).__tolvoTest;
      const db = getDb();
      const [{ id: list }] = db.runSync('SELECT id FROM lists LIMIT 1').rows;
      db.runSync('UPDATE settings SET hasCompletedOnboarding = 1');
      db.runSync('DELETE FROM tasks');
      db.runSync(
        `WITH RECURSIVE n(i) AS (SELECT 0 WHERE ? > 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ?)
         INSERT INTO tasks (id, text, dateString, firstDueDate, listId, sortKey, createdDate, updatedDate, completed)
         SELECT 'bench-' || i, 'Task number ' || i || ' of the bench', date('now', 'localtime', '+' || (i / ?) || ' days'),
           date('now', 'localtime', '+' || (i / ?) || ' days'), ?, 'a' || printf('%04dV', i % ?),
           '2026-01-01T00:00:00.000Z', '2026-01-01T00:00:00.000Z', 0 FROM n`,
        [taskCount, dayCount * taskCount, taskCount, taskCount, list, taskCount],
      );
      await stored();
    },
    [days, perDay],
  );
}
