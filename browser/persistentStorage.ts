import type { DayBuckets } from '../src/db/records';
import { getStore } from '../src/store/access';

/**
 * A browser short of space then does not evict what is stored here. Some put that to the user, who can only answer once
 * there is something to keep.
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
