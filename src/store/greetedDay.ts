import { getFeedMeta, setFeedMeta } from '../db/feedStore';
import { isDayKey } from '../lib/dates';

/** The key under which the last greeted day is kept, so that the greeting comes once a day across restarts. */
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
