import { getCurrentDateTimeString, getTodayString, isDayKey } from '../lib/dates';
import { isReservedKey } from '../lib/keyed';
import { isValidSortKey } from '../lib/sortKeys';
import type { Columns } from './fullRow';
import type {
  AppSettings,
  Attribution,
  Bookmark,
  ChangePayload,
  EntityType,
  Note,
  ScheduleOption,
  SentField,
  StoredList,
  Task,
} from './records';
import { parseUtcMillis } from './values';

// Validates the fields of records. Rows of shared lists come from other people, and a bad value could break a screen:
// the service refuses it, and a phone that receives one all the same drops it.

/** Most characters that the service accepts in one text field of a row, since a screen draws the whole text at once. */
export const MAX_ROW_TEXT = 100_000;

type Form = (value: unknown) => boolean;

const text: Form = (value) => typeof value === 'string';
const flag: Form = (value) => typeof value === 'boolean';
const instant: Form = (value) => typeof value === 'string' && !Number.isNaN(parseUtcMillis(value));
/** An id, or the name of an option. Both are used as object keys, so names such as "constructor" are refused. */
const name: Form = (value) => typeof value === 'string' && value.length <= 100 && !isReservedKey(value);
const people: Form = (value) => Array.isArray(value) && value.every(name);
const matching =
  (pattern: RegExp): Form =>
  (value) =>
    typeof value === 'string' && pattern.test(value);
const wholeNumber =
  (min: number, max: number): Form =>
  (value) =>
    Number.isInteger(value) && (value as number) >= min && (value as number) <= max;

const color = matching(/^(#[\da-f]{3,8}|(rgba?|oklch)\([\d\s.,%/-]{1,60}\))$/i);
const clockTime = matching(/^([01]?\d|2[0-3]):[0-5]\d$/);
const base64: Form = (value) => matching(/^[\da-z+/]*={0,2}$/i)(value) && (value as string).length % 4 === 0;
/**
 * Sort keys grow when rows are inserted at the same place again and again, but never to this length. A longer key is
 * refused, since new keys next to it would get just as long.
 */
const order: Form = (value) => isValidSortKey(value) && value.length <= 10_000;
const YEAR_SECONDS = 366 * 24 * 60 * 60;

const PLACE = { sortKey: order, sortKeyUpdatedAt: instant, deletedAt: instant };
const ROW = { ...PLACE, dateString: isDayKey, listId: name, createdDate: instant, updatedDate: instant };
const PIN = { pinned: flag, pinnedUpdatedAt: instant };

const TASK: Record<SentField<Task>, Form> = {
  ...ROW,
  ...PIN,
  text,
  dateStringUpdatedAt: instant,
  firstDueDate: isDayKey,
  completed: flag,
  completedDate: instant,
  completedUpdatedAt: instant,
  time: instant,
  scheduleOptionId: name,
  assigneeUserIds: people,
  assigneesUpdatedAt: instant,
};

const NOTE: Record<SentField<Note>, Form> = {
  ...ROW,
  ...PIN,
  title: text,
  body: text,
  bodyCrdt: base64,
  bodyCrdtUpdatedAt: instant,
  dateStringUpdatedAt: instant,
  archivedDate: instant,
  archivedUpdatedAt: instant,
};

const BOOKMARK: Record<SentField<Bookmark>, Form> = { ...ROW, label: text };

const LIST: Record<Exclude<SentField<StoredList>, 'translationKey'>, Form> = {
  ...PLACE,
  list: text,
  color,
  hiddenFromAll: flag,
  sortMode: name,
  sortModeUpdatedAt: instant,
};

const PRESET: Record<SentField<ScheduleOption>, Form> = {
  ...PLACE,
  text,
  type: matching(/^(offset|atTime)$/),
  offset: wholeNumber(0, YEAR_SECONDS),
  time: clockTime,
};

function language(value: unknown): boolean {
  try {
    return typeof value === 'string' && Intl.getCanonicalLocales(value).length === 1;
  } catch {
    return false;
  }
}

/** Checks only the settings whose invalid values could break a screen, such as the calendar's first weekday. */
const SETTINGS: Partial<Record<keyof AppSettings, Form>> = {
  firstDayOfTheWeek: wholeNumber(0, 6),
  defaultNotifyBefore: wholeNumber(0, YEAR_SECONDS / 60),
  lastTolvoDate: isDayKey,
  dailyNotificationUuid: name,
  dailyNotificationTime: instant,
  language,
  dateHeaderFormat: name,
  defaultListIdMobile: name,
};

const FORMS: Record<EntityType, Record<string, Form>> = {
  task: TASK,
  note: NOTE,
  bookmark: BOOKMARK,
  list: LIST,
  schedule_option: PRESET,
  settings: SETTINGS,
};

const isNone = (value: unknown) => value === undefined || value === null || value === '';

/** The first field of a payload that has an invalid value; null when all are valid. */
export function misshapenField(entityType: EntityType, payload: ChangePayload): string | null {
  const forms = FORMS[entityType];
  return Object.keys(forms).find((field) => !isNone(payload[field]) && !forms[field](payload[field])) ?? null;
}

/**
 * Checks that are skipped for stored rows: flags and people are stored in another form, and SQLite turns any value of a
 * text column into text.
 */
const LEFT_ALONE: readonly Form[] = [flag, people, text];

const ATTRIBUTION: Record<keyof Attribution, Form> = { ownerId: name, authorUserId: name, lastEditedByUserId: name };

/** Replacements for columns that must not be empty, used when neither the new nor the stored value is valid. */
const STAND_INS: Record<string, () => string> = {
  dateString: getTodayString,
  createdDate: getCurrentDateTimeString,
  updatedDate: getCurrentDateTimeString,
};

/** Returns a function that replaces the invalid values of a merged row by what the row held before, or a default. */
export function columnsMender(entityType: EntityType) {
  const forms = Object.entries({ ...FORMS[entityType], ...ATTRIBUTION }).filter(
    ([, fits]) => !LEFT_ALONE.includes(fits),
  );
  return <Row extends Columns>(row: Row, local: Columns | null): Row => {
    for (const [column, fits] of forms) {
      const value = row[column];
      if (isNone(value) ? column !== 'dateString' || !(column in row) : fits(value)) continue;
      const before = local?.[column];
      Object.assign(row, { [column]: !isNone(before) && fits(before) ? before : (STAND_INS[column]?.() ?? null) });
    }
    return row;
  };
}
