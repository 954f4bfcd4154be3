/**
 * Puts the page's row `ids` into the given `order`, for example the order after a drop. A row that is missing in
 * `order`, such as a new one, stays right below the row that it follows on the page.
 */
export function heldOrder(order: readonly string[], ids: readonly string[]): string[] {
  const onPage = new Set(ids);
  const known = order.filter((id) => onPage.has(id));
  if (known.length === ids.length) return known;

  const knownIds = new Set(known);
  const atTop: string[] = [];
  const followers = new Map<string, string[]>(known.map((id) => [id, []]));
  let current = atTop;
  for (const id of ids) {
    if (knownIds.has(id)) current = followers.get(id) ?? atTop;
    else current.push(id);
  }
  return [...atTop, ...known.flatMap((id) => [id, ...(followers.get(id) ?? [])])];
}

/** Those of the `ids` whose index differs between `shown` and `order`, counting only rows that both contain. */
export function passingIds(
  ids: ReadonlySet<string>,
  shown: readonly string[],
  order: readonly string[],
): ReadonlySet<string> {
  if (!ids.size) return ids;
  const [old, next] = [new Set(shown), new Set(order)];
  const before = shown.filter((id) => next.has(id));
  const after = order.filter((id) => old.has(id));
  return new Set(before.filter((id, index) => ids.has(id) && after[index] !== id));
}
