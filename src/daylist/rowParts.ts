// Native ids for the parts of a row that handle taps themselves. From such an id, a touch finds its row and part. The
// ids of links are made in textLinks.

export type RowPart = 'row' | 'check' | 'chip' | 'label';

const PREFIX = 'tolvo-';

/** Copies of a row have an empty `rowId`. Their parts get an empty id as well, so that touches never find them. */
export function rowPartId(part: RowPart, rowId: string): string {
  return rowId && `${PREFIX}${part}:${rowId}`;
}

export function rowPartFromId(id: string): { part: RowPart; rowId: string } | null {
  const match = /^tolvo-(row|check|chip|label):(.+)$/s.exec(id);
  return match ? { part: match[1] as RowPart, rowId: match[2] as string } : null;
}
