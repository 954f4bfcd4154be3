/** A cell of a list, and the row that it shows now. */
export interface RecycledCell {
  key: number;
  id: string;
  kind: string;
}

type Row = Pick<RecycledCell, 'id' | 'kind'>;

/**
 * Chooses a cell for each row to draw. A row keeps its cell. New rows reuse free cells only below all old rows: further
 * up, a reused cell could make React re-insert the old rows below it, and a focused row would lose the focus.
 */
export function cellsFor(
  before: readonly RecycledCell[],
  rows: readonly Row[],
  newKey: () => number,
): readonly RecycledCell[] {
  const known = new Map(before.map((cell) => [cell.id, cell]));
  const drawn = new Set(rows.map(({ id }) => id));
  const spare = before.filter(({ id }) => !drawn.has(id));
  const lastKept = rows.findLastIndex(({ id }) => known.has(id));
  const cells = rows.map(({ id, kind }, index): RecycledCell => {
    const own = known.get(id);
    if (own?.kind === kind) return own;
    const free = index > lastKept ? spare.findIndex((cell) => cell.kind === kind) : -1;
    return { key: free < 0 ? newKey() : spare.splice(free, 1)[0].key, id, kind };
  });
  return cells.length === before.length && cells.every((cell, index) => cell === before[index]) ? before : cells;
}
