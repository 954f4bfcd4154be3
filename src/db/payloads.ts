import { normalizeAssigneeIds } from './assignees';
import { ownerListColor, ownerListHidden } from './listPrefRules';
import { isKnownListSortMode } from './listSortModes';
import type { Bookmark, ChangePayload, List, Note, ScheduleOption, SentField, Task } from './records';

// Payloads: what the service gets of a record. They hold the whole record, except for a list's update, which only holds
// the changed fields. The functions also accept stored rows, in which flags and assignee ids have another form.

type WholePayload<Row> = Record<SentField<Row>, unknown>;

export function taskToPayload(task: Task): WholePayload<Task> {
  return {
    text: task.text || '',
    dateString: task.dateString,
    firstDueDate: task.firstDueDate || null,
    createdDate: task.createdDate,
    updatedDate: task.updatedDate,
    completedDate: task.completedDate || null,
    completedUpdatedAt: task.completedUpdatedAt || null,
    completed: !!task.completed,
    time: task.time || null,
    listId: task.listId || null,
    scheduleOptionId: task.scheduleOptionId || null,
    sortKey: task.sortKey || null,
    sortKeyUpdatedAt: task.sortKeyUpdatedAt || null,
    pinned: !!task.pinned,
    pinnedUpdatedAt: task.pinnedUpdatedAt || null,
    assigneeUserIds: [...normalizeAssigneeIds(task.assigneeUserIds)],
    assigneesUpdatedAt: task.assigneesUpdatedAt || null,
    dateStringUpdatedAt: task.dateStringUpdatedAt || null,
    deletedAt: task.deletedAt || null,
  };
}

const orNull = (column: string) => `NULLIF(${column}, '')`;
const asFlag = (column: string) => `json(CASE WHEN ${column} THEN 'true' ELSE 'false' END)`;

const TASK_FIELDS: Record<SentField<Task>, string> = {
  text: "COALESCE(text, '')",
  dateString: 'dateString',
  firstDueDate: orNull('firstDueDate'),
  createdDate: 'createdDate',
  updatedDate: 'updatedDate',
  completedDate: orNull('completedDate'),
  completedUpdatedAt: orNull('completedUpdatedAt'),
  completed: asFlag('completed'),
  time: orNull('time'),
  listId: orNull('listId'),
  scheduleOptionId: orNull('scheduleOptionId'),
  sortKey: orNull('sortKey'),
  sortKeyUpdatedAt: orNull('sortKeyUpdatedAt'),
  pinned: asFlag('pinned'),
  pinnedUpdatedAt: orNull('pinnedUpdatedAt'),
  assigneeUserIds: "json(CASE WHEN json_valid(assigneeUserIds) THEN assigneeUserIds ELSE '[]' END)",
  assigneesUpdatedAt: orNull('assigneesUpdatedAt'),
  dateStringUpdatedAt: orNull('dateStringUpdatedAt'),
  deletedAt: orNull('deletedAt'),
};

/** `taskToPayload` as SQL, so that the database can build the payloads of thousands of tasks by itself. */
export const STORED_TASK_PAYLOAD = `json_object(${Object.entries(TASK_FIELDS)
  .map(([field, value]) => `'${field}', ${value}`)
  .join(', ')})`;

export function noteToPayload(note: Note): WholePayload<Note> {
  return {
    title: note.title || '',
    body: note.body || '',
    dateString: note.dateString,
    dateStringUpdatedAt: note.dateStringUpdatedAt || null,
    listId: note.listId || null,
    sortKey: note.sortKey || null,
    sortKeyUpdatedAt: note.sortKeyUpdatedAt || null,
    pinned: !!note.pinned,
    pinnedUpdatedAt: note.pinnedUpdatedAt || null,
    archivedDate: note.archivedDate || null,
    archivedUpdatedAt: note.archivedUpdatedAt || null,
    bodyCrdt: note.bodyCrdt || null,
    bodyCrdtUpdatedAt: note.bodyCrdtUpdatedAt || null,
    createdDate: note.createdDate,
    updatedDate: note.updatedDate,
    deletedAt: note.deletedAt || null,
  };
}

export function bookmarkToPayload(bookmark: Bookmark): WholePayload<Bookmark> {
  return {
    label: bookmark.label || '',
    dateString: bookmark.dateString,
    listId: bookmark.listId || null,
    sortKey: bookmark.sortKey || null,
    sortKeyUpdatedAt: bookmark.sortKeyUpdatedAt || null,
    createdDate: bookmark.createdDate,
    updatedDate: bookmark.updatedDate,
    deletedAt: bookmark.deletedAt || null,
  };
}

export function scheduleOptionToPayload(option: ScheduleOption): WholePayload<ScheduleOption> {
  return {
    text: option.text,
    type: option.type,
    // Not `||`: an offset of 0 seconds is a value.
    offset: option.offset ?? null,
    time: option.time || null,
    sortKey: option.sortKey || null,
    sortKeyUpdatedAt: option.sortKeyUpdatedAt || null,
    deletedAt: option.deletedAt || null,
  };
}

/** The payload to log: the whole preset, and `changed`, the names of its changed fields. */
export function presetUpdate(option: ScheduleOption, before: ScheduleOption): ChangePayload {
  const [payload, old] = [scheduleOptionToPayload(option), scheduleOptionToPayload(before)];
  const fields = Object.keys(payload) as Array<keyof typeof payload>;
  return { ...payload, changed: fields.filter((field) => payload[field] !== old[field]) };
}

/**
 * The changed fields of a logged payload. If `changed` does not name them, the payload consists of changed fields only.
 */
export function changedValues({ changed, ...payload }: ChangePayload): ChangePayload {
  return Array.isArray(changed) ? Object.fromEntries(changed.map((field) => [field, payload[field]])) : payload;
}

/**
 * The payload holds the owner's values, since the user's own are sent as preferences. A sort mode that this version
 * does not know is left out.
 */
export function listToPayload(list: List): ChangePayload {
  const payload: ChangePayload = {
    list: list.list,
    color: ownerListColor(list) ?? null,
    sortKey: list.sortKey || null,
    sortKeyUpdatedAt: list.sortKeyUpdatedAt || null,
    hiddenFromAll: ownerListHidden(list),
  };
  if (!list.sortMode || isKnownListSortMode(list.sortMode)) {
    payload.sortMode = list.sortMode || null;
    payload.sortModeUpdatedAt = list.sortModeUpdatedAt || null;
  }
  payload.deletedAt = list.deletedAt || null;
  return payload;
}

/** The fields of lists and presets that have no timestamp of their own. */
export const UNSTAMPED = {
  list: ['list', 'color', 'hiddenFromAll'],
  schedule_option: ['text', 'type', 'offset', 'time'],
} as const;

/** A field of a list, together with its timestamp if it has one. */
export type ListFieldGroup = (typeof UNSTAMPED.list)[number] | 'sortKey' | 'sortMode';

/**
 * The payload for an update of a list. It holds only the changed fields, so that it does not undo changes by other
 * devices.
 */
export function listFieldsPayload(list: List, groups: readonly ListFieldGroup[]): ChangePayload {
  const full = listToPayload(list);
  const keys = groups.flatMap((group) => [group, `${group}UpdatedAt`]);
  return Object.fromEntries(keys.filter((key) => key in full).map((key) => [key, full[key]]));
}

/**
 * Reads the payload of a change-log row. Null when it is missing or damaged: one such row must not stop the rest of the
 * sync.
 */
export function parsePayload(text: string | null): ChangePayload | null {
  if (!text) return null;
  try {
    const payload = JSON.parse(text);
    return payload && typeof payload === 'object' && !Array.isArray(payload) ? payload : null;
  } catch {
    return null;
  }
}
