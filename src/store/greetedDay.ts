import { getFeedMeta, setFeedMeta } from '../db/feedStore';

/** The key under which the last greeted day is kept, so that the greeting comes once a day across restarts. */
export const GREETED_DAY = 'greetedDay';

const DAY_KEY = /^\d{4}-\d{2}-\d{2}$/;
const isDayKey = (value: unknown): value is string => typeof value === 'string' && DAY_KEY.test(value);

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
