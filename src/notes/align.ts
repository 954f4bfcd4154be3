/** Beyond this many comparisons the best pairing takes too long to find, and elements are paired by position. */
const MAX_COMPARISONS = 40_000;

/**
 * Sequence alignment: pairs the elements of two lists in order, so that the sum of the pairs' likeness is the highest
 * possible. A likeness of 0 never makes a pair.
 */
export function pairInOrder<T>(
  was: readonly T[],
  now: readonly T[],
  likeness: (a: T, b: T) => number,
): Array<[number, number]> {
  const [rows, columns] = [was.length, now.length];
  if (rows * columns > MAX_COMPARISONS) {
    const both = Math.min(rows, columns);
    return Array.from({ length: both }, (_, at): [number, number] => [at, at]).filter(
      ([a, b]) => likeness(was[a], now[b]) > 0,
    );
  }
  const scores = was.map((a) => now.map((b) => likeness(a, b)));
  // `best[i][j]` is the highest sum of likeness when only `was` from `i` on and `now` from `j` on are paired.
  const best = Array.from({ length: rows + 1 }, () => new Array<number>(columns + 1).fill(0));
  for (let i = rows - 1; i >= 0; i--) {
    for (let j = columns - 1; j >= 0; j--) {
      const paired = scores[i][j] && scores[i][j] + best[i + 1][j + 1];
      best[i][j] = Math.max(paired, best[i + 1][j], best[i][j + 1]);
    }
  }
  const pairs: Array<[number, number]> = [];
  for (let i = 0, j = 0; i < rows && j < columns; ) {
    if (scores[i][j] && best[i][j] === scores[i][j] + best[i + 1][j + 1]) pairs.push([i++, j++]);
    else if (best[i][j] === best[i + 1][j]) i++;
    else j++;
  }
  return pairs;
}

/**
 * How many elements two lists have in common at their start, and how many of the rest at their end. Up to `behind`
 * elements are matched at the end first. This decides which of several equal neighbours counts as inserted.
 */
export function sharedParts(
  was: number,
  now: number,
  same: (at: number, nowAt: number) => boolean,
  behind = 0,
): { start: number; end: number } {
  const shorter = Math.min(was, now);
  let [start, end] = [0, 0];
  while (end < Math.min(behind, shorter) && same(was - 1 - end, now - 1 - end)) end++;
  while (start < shorter - end && same(start, start)) start++;
  while (end < shorter - start && same(was - 1 - end, now - 1 - end)) end++;
  return { start, end };
}

const isFirstHalf = (unit: number) => (unit & 0xfc00) === 0xd800;
const isSecondHalf = (unit: number) => (unit & 0xfc00) === 0xdc00;

/**
 * `sharedParts` for two texts, without splitting surrogate pairs. `caret`, an index in `now`, tells which of two equal
 * letters was typed: the one right before it.
 */
export function sharedEnds(was: string, now: string, caret = now.length): { start: number; end: number } {
  const same = (at: number, nowAt: number) => was.charCodeAt(at) === now.charCodeAt(nowAt);
  let { start, end } = sharedParts(was.length, now.length, same, now.length - Math.max(caret, 0));
  if (start && isFirstHalf(was.charCodeAt(start - 1))) start--;
  if (end && isSecondHalf(was.charCodeAt(was.length - end))) end--;
  return { start, end };
}
