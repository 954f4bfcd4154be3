import { type PositionMap, positionsToOrder } from '../daylist/sortable';

type Item = { id: string };

/** The items in the order in which a drag has left them. Items added elsewhere meanwhile keep their index. */
export function droppedOrder<I extends Item>(items: readonly I[], positions: PositionMap): I[] {
  const byId = new Map(items.map((item) => [item.id, item]));
  const order = positionsToOrder(positions).flatMap((id) => byId.get(id) ?? []);
  items.forEach((item, index) => {
    if (!Object.hasOwn(positions, item.id)) order.splice(index, 0, item);
  });
  return order;
}

/** The items after one of them has moved up or down by a place; null if it has no neighbour on that side. */
export function steppedOrder<I extends Item>(items: readonly I[], id: string, by: 1 | -1): I[] | null {
  const from = items.findIndex((item) => item.id === id);
  const to = from + by;
  if (from < 0 || to < 0 || to >= items.length) return null;
  return items.toSpliced(from, 1).toSpliced(to, 0, items[from]);
}
