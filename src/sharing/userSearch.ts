import { api } from '../sync/apiClient';
import { completeList } from '../sync/completeAnswer';
import type { PersonHit } from './sharesApi';

const USER_SEARCH_MIN_CHARS = 3;

/** The text to search for, without the "@" of a username such as "@anna". */
const searched = (text: string) => text.trim().replace(/^@+/, '');

export function isSearchableQuery(text: string): boolean {
  return searched(text).length >= USER_SEARCH_MIN_CHARS;
}

export async function searchUsers(text: string): Promise<PersonHit[]> {
  if (!isSearchableQuery(text)) return [];
  return completeList((await api.get(`/users/search?q=${encodeURIComponent(searched(text))}`)).data ?? []);
}
