import { getTodayString, isDayKey } from '../lib/dates';
import { readDays } from './bulkRead';
import { getDb } from './connection';

/**
 * Moves rows with an invalid day to today, since the home screen cannot open with one. Earlier versions accepted any
 * day in the rows of other users. Never fails.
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
