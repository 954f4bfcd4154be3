import { navigationRef } from '../src/app/navigation';
import { setNativeDayList } from '../src/day/DayPage';
import { getDb } from '../src/db/connection';
import { getStore } from '../src/store/access';
import { logoutUser } from '../src/sync/account';
import { rehydrateFromDatabase } from '../src/sync/rehydrate';
import type { PageStore } from './database/pageStore';

/** By these user flows look inside, wait until everything is stored, and reach what no control leads to yet. */
export function installTestHooks(pages: PageStore): void {
  const showScreen = (name: string, params?: object) =>
    navigationRef.dispatch({ type: 'NAVIGATE', payload: { name, params } });
  const signOut = async () => {
    await getStore()?.dispatch(logoutUser());
  };
  /** Shows what was written past the store, as after a sync. */
  const showSynced = async () => {
    const store = getStore();
    if (store) await rehydrateFromDatabase(store, { arrivals: true });
  };
  const stored = () => pages.settled();
  Object.assign(globalThis, {
    __tolvoTest: { getDb, getStore, stored, showScreen, signOut, showSynced, setNativeDayList },
  });
}
