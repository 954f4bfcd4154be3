import i18n from '../i18n/i18n';
import { wordsIn } from '../i18n/languages';
import { daysBetween, formatShortMonthDay, fromMarkingFormat, getWeekdayName } from '../lib/dates';
import { formatTimeOfDay } from './timeOfDay';

// Lithuanian inflects the day's name within the title, so each language lists the forms that it needs.
const TITLES = {
  en: { moved: 'Moved to', nearDays: ['yesterday', 'today', 'tomorrow'], weekday: (name: string) => name },
  lt: {
    moved: 'Perkelta į',
    nearDays: ['vakarykštę dieną', 'šiandieną', 'rytdieną'],
    weekday: (name: string) => name.replace(/is$/, 'į'),
  },
};

/** The title of the undo toast after a row has moved to `day`. `time` is a task's reminder time; notes have none. */
export function formatMovedTitle(day: string, today: string, time?: string | null): string {
  const { moved, nearDays, weekday } = wordsIn(TITLES, i18n.language);
  const date = fromMarkingFormat(day);
  const ahead = daysBetween(fromMarkingFormat(today), date);
  const farDay = ahead > 1 && ahead < 7 ? weekday(getWeekdayName(date)) : formatShortMonthDay(date.getTime());
  const title = `${moved} ${nearDays[ahead + 1] ?? farDay}`;
  return time ? `${title}, ${formatTimeOfDay(new Date(time))}` : title;
}
