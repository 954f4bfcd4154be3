import type { TouchedPart } from '../platform/listSurface';
import { rowPartFromId } from './rowParts';
import { linkTargetFromId } from './textLinks';

/**
 * Tells which part of a row was touched: a link, a bookmark's label, the attachment chip, or the rest of its surface.
 */
export function touchedPart(
  rowId: string,
  parts: TouchedPart[],
): { region: 'label' | 'link' | 'surface'; linkIndex: number; chip?: TouchedPart } {
  for (const part of parts) {
    const link = linkTargetFromId(part.id);
    if (link?.rowId === rowId) return { region: 'link', linkIndex: link.index };
    const kind = rowPartFromId(part.id)?.part;
    if (kind === 'label') return { region: 'label', linkIndex: -1 };
    if (kind === 'chip') return { region: 'surface', linkIndex: -1, chip: part };
  }
  return { region: 'surface', linkIndex: -1 };
}

/** The id of the row that these parts belong to. */
export const rowAround = (parts: TouchedPart[]) =>
  parts.map(({ id }) => rowPartFromId(id)).find((known) => known?.part === 'row')?.rowId;
