import { useSelector } from 'react-redux';
import { type RightsRow, selectCanReorderRow } from '../store/sharingRights';
import type { RootState } from '../store/state';

/** @offered For a row that reads the store for itself; those of a list are told with all else that they show. */
export function useCanReorderRow(row: RightsRow): boolean {
  return useSelector((state: RootState) => selectCanReorderRow(state, row));
}
