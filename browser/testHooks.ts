import { onStoreReady } from '../src/app/launch';
import { navigationRef } from '../src/app/navigation';
import { setNativeDayList } from '../src/day/DayListBodyMemo';
import { finishAttachmentDelete } from '../src/daylist/attachmentDeleteUndo';
import { getDb } from '../src/db/connection';
import { changeLanguage } from '../src/i18n/i18n';
import { getTodayString } from '../src/lib/dates';
import { getStore } from '../src/store/access';
import { setLastDailyMessageDate } from '../src/store/appDaySlice';
import { completeOnboarding } from '../src/store/settingsSlice';
import { loginUser, logoutUser } from '../src/sync/account';
import { rehydrateFromDatabase } from '../src/sync/rehydrate';
import type { PageStore } from './database/pageStore';

/** Lets user flows look inside the app, wait until everything is stored, and reach what no control leads to yet. */
export function installTestHooks(pages: PageStore): void {
  /** Opens a screen, or goes back to it if it is already open. */
  const showScreen = (name: string, params?: object) =>
    navigationRef.dispatch({ type: 'NAVIGATE', payload: { name, params, pop: true } });
  const signIn = async (email: string, password: string) => {
    await getStore()?.dispatch(loginUser({ email, password })).unwrap();
  };
  const signOut = async () => {
    await getStore()?.dispatch(logoutUser());
  };
  /** Shows rows that were written straight to the database, not through the store, as after a sync. */
  const showSynced = async () => {
    const store = getStore();
    if (store) await rehydrateFromDatabase(store, { arrivals: true });
  };
  const stored = () => pages.settled();
  // With `?test=home` the app starts as for a returning user: without the onboarding and the day's greeting.
  if (new URLSearchParams(location.search).get('test') === 'home')
    onStoreReady(() => {
      const { dispatch } = getStore()!;
      dispatch(completeOnboarding());
      dispatch(setLastDailyMessageDate(getTodayString()));
    });
  const hooks: Record<PropertyKey, unknown> = {
    ...{ getDb, getStore, stored, showScreen, signIn, signOut, showSynced, setNativeDayList },
    ...{ finishAttachmentDelete, changeLanguage },
  };
  const get = (_: object, name: PropertyKey) => {
    // `await` reads this name to see whether the hooks are a promise.
    if (name === 'then') return undefined;
    // An unknown hook has to fail: a test that went on without it would test nothing.
    if (!Object.hasOwn(hooks, name)) throw new Error(`There is no test hook "${String(name)}"`);
    return hooks[name];
  };
  Object.assign(globalThis, { __tolvoTest: new Proxy(hooks, { get }) });
}
