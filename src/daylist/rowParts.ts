// Native identifiers of the parts of a row that answer a touch of their own, so that a touch leads back to row and part.
// Links have theirs from textLinks.

export type RowPart = 'row' | 'check' | 'chip' | 'label';

const PREFIX = 'tolvo-';

/** The copy of a row has no identifier, and its parts have none either. */
export function rowPartId(part: RowPart, rowId: string): string {
  return rowId && `${PREFIX}${part}:${rowId}`;
}

export function rowPartFromId(id: string): { part: RowPart; rowId: string } | null {
  const match = /^tolvo-(row|check|chip|label):(.+)$/s.exec(id);
  return match ? { part: match[1] as RowPart, rowId: match[2] as string } : null;
}
