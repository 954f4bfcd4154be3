import type { PreloadedValues, TouchedValues } from '../db/preload';
import type { TolvoStore } from '../store/state';
import { seamOf } from './seam';

/** State read from the database, by slice. A slice that has not changed, or could not be read, is missing. */
export type RehydratedState = Partial<PreloadedValues> & Pick<TouchedValues, 'attachmentsOf'>;

export type AnimateArrivals = (
  store: TolvoStore,
  read: () => Promise<RehydratedState>,
) => Promise<{ data: RehydratedState; settle(completed: boolean): void }>;

interface DayList {
  /**
   * Reads the state after a sync and animates the rows that the sync removed or brought. Call `settle` once the store
   * has the new state.
   */
  animateArrivals: AnimateArrivals;
  /** Call before the home screen shows another day: closes a draft or an edit that is still open there. */
  makeWay(): void;
}

export const dayListSeam = seamOf<DayList>({
  animateArrivals: async (_store, read) => ({ data: await read(), settle() {} }),
  makeWay() {},
});
