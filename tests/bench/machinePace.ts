import type { Page } from 'playwright-core';

// Limits in milliseconds are those of one machine. On a slower one, or one that is busy, all takes longer, also what has
// nothing to do with the app: that is what a limit grows with.

/** What the bare work took there. */
const USUAL_MS = 5;

/** What it takes here and now, from the fastest run to the slowest. A page can run it too. */
function bareTimes(runs: number): number[] {
  const records = Array.from({ length: 4000 }, (_, index) => ({
    id: `record ${(index * 7919) % 4000}`,
    index,
    tags: [1],
  }));
  const times = Array.from({ length: runs }, () => {
    const start = performance.now();
    const copies: typeof records = JSON.parse(JSON.stringify(records));
    copies.sort((a, b) => (a.id < b.id ? -1 : 1));
    new Map(copies.map((record) => [record.id, { ...record, text: `${record.id} ${record.index}` }]));
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b);
}

/** To stand beside what was measured. */
export const slownessText = (slower: number) => `machine ${slower.toFixed(2)} times as slow as that of the limits`;

/** How many times as long things take here and now; 1 also on a faster machine. Limits are multiplied by it. */
export function slowness(): number {
  // The fastest: the first ones run code that is still to be compiled.
  const factor = Math.max(1, bareTimes(15)[0] / USUAL_MS);
  if (factor > 1) console.log(slownessText(factor));
  return factor;
}

/** The same of a page at this moment, with the times that its processor is slowed. */
export const pageSlowness = async (page: Page) => (await page.evaluate(bareTimes, 7))[3] / USUAL_MS;
