interface Placed {
  top: number;
  left: number;
}

/**
 * The other parts in reading order, starting at `from`: first those after it, then those before it, each nearest first.
 * `parts` may come in any order.
 */
export function nearestFirst<Part extends Placed>(parts: readonly Part[], from: Part): Part[] {
  const inOrder = [...parts].sort((a, b) => a.top - b.top || a.left - b.left);
  const place = inOrder.indexOf(from);
  return [...inOrder.slice(place + 1), ...inOrder.slice(0, Math.max(0, place)).reverse()];
}
