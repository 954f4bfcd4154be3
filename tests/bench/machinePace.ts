// Limits in milliseconds are those of one machine. On a slower one, or one that is busy, all takes longer, also what has
// nothing to do with the app: that is what a limit grows with.

/** What the bare work took there. */
const USUAL_MS = 5;
const RUNS = 15;

const records = Array.from({ length: 4000 }, (_, index) => ({
  id: `record ${(index * 7919) % 4000}`,
  index,
  tags: [1],
}));

function bareWork(): void {
  const copies: typeof records = JSON.parse(JSON.stringify(records));
  copies.sort((a, b) => (a.id < b.id ? -1 : 1));
  new Map(copies.map((record) => [record.id, { ...record, text: `${record.id} ${record.index}` }]));
}

/** How many times as long things take here and now; 1 also on a faster machine. Limits are multiplied by it. */
export function slowness(): number {
  const times = Array.from({ length: RUNS }, () => {
    const start = performance.now();
    bareWork();
    return performance.now() - start;
  });
  // The fastest: the first ones run code that is still to be compiled.
  const factor = Math.max(1, Math.min(...times) / USUAL_MS);
  if (factor > 1) console.log(`this machine is ${factor.toFixed(2)} times slower than the one of the limits`);
  return factor;
}
