import { vi } from 'vitest';
import { buildStore } from '../src/app/configureStore';
import type { Columns } from '../src/db/fullRow';
import { initializeDatabase } from '../src/db/initialize';
import { getPreloadedValuesFromDatabase } from '../src/db/preload';
import { whenWritesSettled } from '../src/db/queue';
import { provideDevice } from '../src/platform/device';
import { provideStore } from '../src/store/access';
import { heldStoreView } from '../src/store/heldView';
import type { RootState } from '../src/store/state';
import { type NodeDevice, nodeDevice } from './nodeDevice';
import { openTestDatabase } from './testDatabase';

type Table = 'tasks' | 'notes' | 'bookmarks' | 'lists' | 'schedule_options';

/** Starts as the app does, on a phone that may have run it before: with its files and its keychain. */
export async function startTestApp(device: NodeDevice) {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  provideDevice(device);
  await initializeDatabase();
  const store = buildStore((await getPreloadedValuesFromDatabase({ isStart: true })) as Partial<RootState>);
  provideStore(store, heldStoreView(store));
  return store;
}

/** The real store over a new database that holds the given rows; a row names only the columns that it is about. */
export async function openTestApp(rows: Partial<Record<Table, Columns[]>> = {}, preset: Partial<RootState> = {}) {
  const db = await openTestDatabase();
  const device = nodeDevice();
  provideDevice(device);
  for (const [table, given] of Object.entries(rows)) for (const columns of given) await db.insert(table, columns);
  const store = buildStore({ ...((await getPreloadedValuesFromDatabase()) as Partial<RootState>), ...preset });
  provideStore(store, heldStoreView(store));
  return {
    device,
    store,
    dispatch: store.dispatch,
    getState: store.getState,
    /** The stored row, once the writes begun so far are done. */
    async row(table: Table | 'settings', id: string | number) {
      await whenWritesSettled();
      return db.row(table, id);
    },
    async rows(sql: string) {
      await whenWritesSettled();
      return db.rows(sql);
    },
    async changes() {
      await whenWritesSettled();
      return db.rows('SELECT entityType, entityId, operation, payload FROM change_log ORDER BY id');
    },
  };
}

export type TestApp = Awaited<ReturnType<typeof openTestApp>>;
