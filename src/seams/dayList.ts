import type { PreloadedValues, TouchedValues } from '../db/preload';
import type { TolvoStore } from '../store/state';
import { seamOf } from './seam';

/** What the database holds, by slice; a slice that is as it was, or could not be read, is missing. */
export type RehydratedState = Partial<PreloadedValues> & Pick<TouchedValues, 'attachmentsOf'>;

export type AnimateArrivals = (
  store: TolvoStore,
  read: () => Promise<RehydratedState>,
) => Promise<{ data: RehydratedState; settle(completed: boolean): void }>;

interface DayList {
  /** Fades out what a sync removed and lets in what it brought; gives back what settles the motion afterwards. */
  animateArrivals: AnimateArrivals;
}

export const dayListSeam = seamOf<DayList>({
  animateArrivals: async (_store, read) => ({ data: await read(), settle() {} }),
});
