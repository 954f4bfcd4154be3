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

/**
 * The seeds of a random play, `usual` of them. SEED repeats one that failed, RUNS asks for so many, and both together for
 * those from SEED on.
 */
export function seedsToPlay(usual: number, first = 1): number[] {
  const { SEED, RUNS = SEED ? 1 : usual } = process.env;
  return Array.from({ length: Number(RUNS) }, (_, index) => Number(SEED ?? first) + index);
}
