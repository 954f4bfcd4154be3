import { useSelector } from 'react-redux';
import { type RightsRow, selectCanReorderRow } from '../store/sharingRights';
import type { RootState } from '../store/state';

/** @offered Whether the user may move the row, for rows that read the store. Other rows have this in their model. */
export function useCanReorderRow(row: RightsRow): boolean {
  return useSelector((state: RootState) => selectCanReorderRow(state, row));
}
