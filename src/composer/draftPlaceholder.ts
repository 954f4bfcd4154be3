import { daysFrom, formatShortMonthDay, fromMarkingFormat } from '../lib/dates';

// The composer's placeholder says where a new task will go. When that changes, only the words that differ are animated:
// they roll in like the digits of a counter.

type Translate = (key: string, values?: Record<string, string>) => string;
type Day = string | null | undefined;

export interface PlaceholderRecord {
  text: string;
  day: string;
  /** The id of the bookmark under which the new task will go. */
  bookmark: string | null;
}

export interface PlaceholderRoll {
  roll: -1 | 0 | 1;
  /** How many characters at the start stay in place while the rest rolls in. */
  stay: number;
}

const NO_ROLL: PlaceholderRoll = Object.freeze({ roll: 0, stay: 0 });

/** The words for the draft's day, as the key of a translation and its values; null for today. */
function draftDayWhen(day: Day, today: Day): { key: string; params?: { date: string } } | null {
  if (!day || !today || day === today) return null;
  const days = daysFrom(today, day);
  if (days === 1) return { key: 'composer.day.tomorrow' };
  if (days === -1) return { key: 'composer.day.yesterday' };
  const date = fromMarkingFormat(day);
  if (days > 1 && days < 7) return { key: `composer.day.weekday.${date.getDay()}` };
  return { key: 'composer.day.date', params: { date: formatShortMonthDay(date.getTime()) } };
}

/** `bookmarkLabel` is null when the draft goes under no bookmark, and empty when that bookmark has no name. */
export function draftPlaceholder(t: Translate, day: Day, today: Day, bookmarkLabel: string | null = null): string {
  if (bookmarkLabel !== null)
    return t('composer.placeholderBookmark', { label: bookmarkLabel || t('bookmarkRow.untitled') });
  const when = draftDayWhen(day, today);
  return when ? t('composer.placeholderDay', { when: t(when.key, when.params) }) : t('composer.placeholder');
}

function rollDirection(a: Day, b: Day): PlaceholderRoll['roll'] {
  if (!a || !b || a === b) return 0;
  return Math.sign(daysFrom(a, b)) as PlaceholderRoll['roll'];
}

/** How many characters of the placeholder stay in place. The first word that differs rolls in as a whole. */
function rollStay(before: string, after: string): number {
  const shorter = Math.min(before.length, after.length);
  const longer = before.length >= after.length ? before : after;
  let same = 0;
  while (same < shorter && before[same] === after[same]) same++;
  if (same === shorter && (same === longer.length || longer[same] === ' ')) return same;
  return same && before.lastIndexOf(' ', same - 1) + 1;
}

export function placeholderRollFor(
  previous: PlaceholderRecord | null,
  next: PlaceholderRecord | null,
): PlaceholderRoll {
  if (!previous || !next || previous.text === next.text) return NO_ROLL;
  let roll: PlaceholderRoll['roll'];
  if (previous.bookmark !== next.bookmark) roll = next.bookmark ? 1 : -1;
  else roll = next.bookmark ? 0 : rollDirection(previous.day, next.day);
  return roll ? { roll, stay: rollStay(previous.text, next.text) } : NO_ROLL;
}
