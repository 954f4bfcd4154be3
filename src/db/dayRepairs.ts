import { getTodayString, isDayKey } from '../lib/dates';
import { readDays } from './bulkRead';
import { getDb } from './connection';

/**
 * Earlier versions stored whatever day somebody else's row brought, and no home screen opens with one that is none. Such
 * rows come to lie on today. Never fails.
 */
export async function mendDays(): Promise<void> {
  try {
    for (const table of ['tasks', 'notes', 'bookmarks'])
      for (const day of await readDays(table))
        if (!isDayKey(day))
          await getDb().run(`UPDATE ${table} SET dateString = ? WHERE dateString IS ?`, [getTodayString(), day]);
  } catch (error) {
    console.error('[database][mendDays] error', error);
  }
}
