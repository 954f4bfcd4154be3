import { getFeedMeta, setFeedMeta } from '../db/feedStore';
import { isDayKey } from '../lib/dates';

/**
 * The key under which the day of the last greeting is stored, so that the user is greeted only once a day, even after a
 * restart.
 */
const GREETED_DAY = 'greetedDay';

export async function loadGreetedDay(): Promise<string | null> {
  try {
    const day = await getFeedMeta(GREETED_DAY);
    return isDayKey(day) ? day : null;
  } catch (error) {
    console.warn('[greetedDay] read failed', error);
    return null;
  }
}

export async function saveGreetedDay(day: unknown): Promise<void> {
  if (!isDayKey(day)) return;
  try {
    await Promise.resolve();
    await setFeedMeta(GREETED_DAY, day);
  } catch (error) {
    console.warn('[greetedDay] write failed', error);
  }
}
