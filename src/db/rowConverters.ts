import { keyed } from '../lib/keyed';
import type { SqlRow } from '../platform/sqlite';
import { normalizeAssigneeIds } from './assignees';
import { DEFAULT_SLOT_LEFT, DEFAULT_SLOT_RIGHT, normalizeSlotAction } from './composerSlots';
import type { AppSettings, Bookmark, DayBuckets, List, Note, ScheduleOption, Task } from './records';
import { TABLES, type TableName } from './schema';
import { sanitizeListColor } from './values';

// Converts rows into the records that the store holds. Columns and fields have the same names, so only a few values
// have to be converted.

interface Rows {
  rows: SqlRow[];
}

/** All columns of a table except those `left` out. */
const columnsOf = (table: TableName, ...left: string[]) =>
  Object.keys(TABLES[table]).filter((column) => !left.includes(column));

const ATTRIBUTION = ['ownerId', 'authorUserId', 'lastEditedByUserId'];

export const TASK_COLUMNS = columnsOf('tasks', 'deletedAt');
export const OWN_TASK_COLUMNS = columnsOf('tasks', 'deletedAt', ...ATTRIBUTION);
export const NOTE_COLUMNS = columnsOf('notes', 'deletedAt');
export const OWN_NOTE_COLUMNS = columnsOf('notes', 'deletedAt', ...ATTRIBUTION);
export const BOOKMARK_COLUMNS = columnsOf('bookmarks', 'deletedAt');
export const LIST_COLUMNS = columnsOf('lists', 'deletedAt', 'translationKey', 'isDefault');
export const SCHEDULE_OPTION_COLUMNS = columnsOf('schedule_options', 'deletedAt');
export const ATTACHMENT_COLUMNS = columnsOf('attachments', 'deletedAt', 'downloadUrlCachedAt');
export const SETTINGS_COLUMNS = columnsOf('settings', 'id', 'localListSortModes', 'updatedAt');

export function groupRows<Row, Item>(
  rows: readonly Row[],
  convert: (row: Row) => Item,
  keyOf: (item: Item) => string,
): Record<string, Item[]> {
  const groups = keyed<Item[]>();
  for (const row of rows) {
    const item = convert(row);
    const key = keyOf(item);
    if (groups[key]) groups[key].push(item);
    else groups[key] = [item];
  }
  return groups;
}

const byDay = <Item extends { dateString: string }>({ rows }: Rows, convert: (row: SqlRow) => Item) =>
  groupRows(rows, convert, ({ dateString }) => dateString);

/** Converts the row in place: copying thousands of tasks takes time, and nothing else uses their rows. */
export function taskFromRow(row: SqlRow): Task {
  row.completed = !!row.completed;
  row.pinned = !!row.pinned;
  row.assigneeUserIds = normalizeAssigneeIds(row.assigneeUserIds);
  return row as Task;
}

export function noteFromRow(row: SqlRow): Note {
  return { ...(row as Note), title: row.title ?? '', body: row.body ?? '', pinned: !!row.pinned };
}

export function bookmarkFromRow(row: SqlRow): Bookmark {
  return { ...(row as Bookmark), label: row.label ?? '' };
}

export function tasksToFlatArray({ rows }: Rows): Task[] {
  return rows.map(taskFromRow);
}

export function tasksConverter(result: Rows): DayBuckets<Task> {
  return byDay(result, taskFromRow);
}

export function notesConverter(result: Rows): DayBuckets<Note> {
  return byDay(result, noteFromRow);
}

export function bookmarksConverter(result: Rows): DayBuckets<Bookmark> {
  return byDay(result, bookmarkFromRow);
}

export function scheduleOptionsConverter({ rows }: Rows): ScheduleOption[] {
  return rows.map((row) => ({ ...(row as ScheduleOption) }));
}

export function listsConverter({ rows }: Rows): List[] {
  return rows.map((row) => ({
    ...(row as List),
    color: sanitizeListColor(row.color),
    ownerColor: sanitizeListColor(row.ownerColor),
    userColor: sanitizeListColor(row.userColor),
    hiddenFromAll: !!row.hiddenFromAll,
    ownerHiddenFromAll: !!row.ownerHiddenFromAll,
    userHiddenFromAll: yesNoOrUnset(row.userHiddenFromAll),
  }));
}

/** Null stays null: the user has not chosen yet. */
export function yesNoOrUnset(stored: number | null): boolean | null {
  return stored === null ? null : stored === 1;
}

/** Throws when there is no settings row. */
export function settingsConverter({ rows: [row] }: Rows): AppSettings {
  return {
    firstDayOfTheWeek: row.firstDayOfTheWeek,
    defaultNotifyBefore: row.defaultNotifyBefore,
    lastTolvoDate: row.lastTolvoDate,
    dailyNotificationUuid: row.dailyNotificationUuid,
    dailyNotificationTime: row.dailyNotificationTime,
    dailyNotificationEnabled: row.dailyNotificationEnabled === 1,
    sortMode: row.sortMode,
    themeMode: row.themeMode || 'system',
    language: row.language || null,
    hasCompletedOnboarding: !!row.hasCompletedOnboarding,
    dateHeaderFormat: row.dateHeaderFormat || 'monthDayCompact',
    soundEnabled: row.soundEnabled !== 0,
    hapticsEnabled: row.hapticsEnabled !== 0,
    calendarCollapsed: row.calendarCollapsed !== 0,
    newTaskPosition: row.newTaskPosition === 'bottom' ? 'bottom' : 'top',
    lastKeyboardHeight: row.lastKeyboardHeight || 0,
    composerSlotLeft: normalizeSlotAction(row.composerSlotLeft, DEFAULT_SLOT_LEFT),
    composerSlotRight: normalizeSlotAction(row.composerSlotRight, DEFAULT_SLOT_RIGHT),
    separateNotes: row.separateNotes === 1,
    editOnTap: row.editOnTap === 1,
    showTrailingDays: row.showTrailingDays === 1,
    highlightTrailing: row.highlightTrailing === 1,
    shortListNames: row.shortListNames === 1,
    defaultListIdMobile: row.defaultListIdMobile || null,
    hideCompletedMobile: row.hideCompletedMobile === 1,
    telemetryEnabledMobile: yesNoOrUnset(row.telemetryEnabledMobile),
    notifyAssignments: yesNoOrUnset(row.notifyAssignments),
    notifyShareInvites: yesNoOrUnset(row.notifyShareInvites),
    notifyAssignmentsGrouped: yesNoOrUnset(row.notifyAssignmentsGrouped),
  };
}
