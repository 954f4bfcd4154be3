import { getDb } from '../src/db/connection';
import { getStore } from '../src/store/access';
import type { PageStore } from './database/pageStore';

/** By these user flows look inside, wait until everything is stored, and reach what no control leads to yet. */
export function installTestHooks(pages: PageStore): void {
  // The app's modules may ask for the device while they load, so they are loaded at the first call.
  const showScreen = async (name: string, params?: object) =>
    (await import('../src/app/navigation')).navigationRef.dispatch({ type: 'NAVIGATE', payload: { name, params } });
  const signOut = async () => {
    const { logoutUser } = await import('../src/sync/account');
    await getStore()?.dispatch(logoutUser());
  };
  /** Shows what was written past the store, as after a sync. */
  const showSynced = async () => {
    const { rehydrateFromDatabase } = await import('../src/sync/rehydrate');
    const store = getStore();
    if (store) await rehydrateFromDatabase(store, { arrivals: true });
  };
  const setNativeDayList = async (on: boolean) => (await import('../src/day/DayPage')).setNativeDayList(on);
  const stored = () => pages.settled();
  Object.assign(globalThis, {
    __tolvoTest: { getDb, getStore, stored, showScreen, signOut, showSynced, setNativeDayList },
  });
}
