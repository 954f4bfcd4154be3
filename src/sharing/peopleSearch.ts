import type { PersonHit } from './sharesApi';
import { isSearchableQuery } from './userSearch';

export const SEARCH_DELAY_MS = 400;

export interface PeopleFound {
  hits: readonly PersonHit[];
  /** Whether the service has yet to answer the search. */
  isSearching: boolean;
}

export const NOBODY_FOUND: PeopleFound = { hits: [], isSearching: false };

/**
 * Searches for people while the user types, with a debounce. An answer is dropped if a newer search has begun, the text
 * has become too short to search for, or a person was picked.
 */
export function createPeopleSearch(
  search: (text: string) => Promise<PersonHit[]>,
  show: (change: (found: PeopleFound) => PeopleFound) => void,
) {
  let waiting: ReturnType<typeof setTimeout> | null = null;
  let latest = 0;

  const stopWaiting = () => {
    if (waiting) clearTimeout(waiting);
    waiting = null;
  };
  const run = async (text: string) => {
    waiting = null;
    const own = ++latest;
    const hits = await search(text).catch(() => []);
    if (own === latest) show(() => ({ hits, isSearching: waiting !== null }));
  };
  const drop = () => {
    stopWaiting();
    latest++;
    show(() => NOBODY_FOUND);
  };

  return {
    typed(text: string) {
      if (!isSearchableQuery(text)) return drop();
      stopWaiting();
      waiting = setTimeout(() => void run(text), SEARCH_DELAY_MS);
      show(({ hits }) => ({ hits, isSearching: true }));
    },
    drop,
  };
}
