import type { RowFragment } from './dayListModel';
import { rowPartId } from './rowParts';

/**
 * What a key or a screen reader presses of a row. The toggle is a button in its place of the list; any other row is itself
 * pressed, as the list's item.
 */
export function rowControl({ id, k: kind, a: label, ta: trailing, o: isOpen }: RowFragment) {
  const control = {
    nativeID: rowPartId('row', id),
    tabIndex: 0,
    'aria-label': trailing ? `${label}, ${trailing}` : label,
  } as const;
  return kind === 'toggle'
    ? { item: undefined, button: { ...control, role: 'button', 'aria-expanded': !!isOpen } as const }
    : { item: control, button: undefined };
}
