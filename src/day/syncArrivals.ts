import { announceSyncArrival, landSyncArrival, playSyncLeave, syncedRowChanges } from '../daylist/rowArrivals';
import type { AnimateArrivals } from '../seams/dayList';
import { rehydratedSlicesMoved } from '../sync/rehydrate';

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/**
 * Lets rows that a sync removed fade out before the store loses them. Then tells the day pages which rows are new or
 * changed.
 */
export const animateSyncArrivals: AnimateArrivals = async (store, read) => {
  let data = await read();
  let changes = syncedRowChanges(store.getState(), data);
  const leave = playSyncLeave(changes.removed);
  if (leave) {
    const before = store.getState();
    try {
      await wait(leave.ms);
      if (rehydratedSlicesMoved(before, store.getState())) data = await read();
    } catch (error) {
      leave.settle();
      throw error;
    }
    changes = syncedRowChanges(store.getState(), data);
  }
  if (announceSyncArrival(changes.ids)) requestAnimationFrame(() => landSyncArrival());
  return { data, settle: (completed) => leave?.settle(completed ? changes.removed : undefined) };
};
