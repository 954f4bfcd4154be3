import type { DayBuckets } from '../src/db/records';
import { getStore } from '../src/store/access';

/**
 * Asks the browser not to evict the app's data when space runs short. Some browsers pass the question on to the user,
 * so the app does not ask before there is data to keep.
 */
export function askToKeepData(): void {
  const store = getStore();
  if (!store) return;
  const look = () => {
    const { tasks, notes, bookmarks } = store.getState();
    const tables: Array<DayBuckets<unknown>> = [tasks.tasks, notes.notes, bookmarks.bookmarks];
    if (!tables.some((days) => Object.keys(days).some((day) => days[day].length))) return;
    stop();
    void navigator.storage.persist();
  };
  const stop = store.subscribe(look);
  look();
}
