/** What a random play does next, the same for the same seed. */
export function seededPicks(seed: number) {
  let state = seed;
  /** A number from 0 up to `limit`. */
  const below = (limit: number): number => {
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
    return Math.floor((state / 2 ** 31) * limit);
  };
  return { below, pick: <Item>(items: readonly Item[]): Item => items[below(items.length)] };
}
