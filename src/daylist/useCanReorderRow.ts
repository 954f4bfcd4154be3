import { useSelector } from 'react-redux';
import { type RightsRow, selectCanReorderRow } from '../store/sharingRights';
import type { RootState } from '../store/state';

/** @offered For a row that reads the store itself. Rows of a list find the answer in their model. */
export function useCanReorderRow(row: RightsRow): boolean {
  return useSelector((state: RootState) => selectCanReorderRow(state, row));
}
