/** Where each item of a list begins. One more value at the end tells where the list ends. */
export function topsOf(heights: readonly number[]): number[] {
  const tops = [0];
  for (const height of heights) tops.push(tops[tops.length - 1] + height);
  return tops;
}

/** The items that touch a band of the list: those from `first` on and before `end`. */
export function itemsWithin(tops: readonly number[], from: number, to: number): { first: number; end: number } {
  const count = tops.length - 1;
  /** The first item that ends below a place. */
  const firstBelow = (place: number) => {
    let [low, high] = [0, count];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (tops[middle + 1] > place) high = middle;
      else low = middle + 1;
    }
    return low;
  };
  const first = firstBelow(from);
  return { first, end: Math.max(first, Math.min(count, firstBelow(to) + 1)) };
}
