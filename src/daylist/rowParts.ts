// Native ids for the parts of a row that handle taps themselves, by which a touch is traced back to its row and part.
// Links have ids from textLinks.

export type RowPart = 'row' | 'check' | 'chip' | 'label';

const PREFIX = 'tolvo-';

/** Empty for a copy of a row, whose id is empty: no touch may lead to it or its parts. */
export function rowPartId(part: RowPart, rowId: string): string {
  return rowId && `${PREFIX}${part}:${rowId}`;
}

export function rowPartFromId(id: string): { part: RowPart; rowId: string } | null {
  const match = /^tolvo-(row|check|chip|label):(.+)$/s.exec(id);
  return match ? { part: match[1] as RowPart, rowId: match[2] as string } : null;
}
