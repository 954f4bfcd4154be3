import {
  bookmarkToPayload,
  listToPayload,
  noteToPayload,
  scheduleOptionToPayload,
  taskToPayload,
} from '../src/db/payloads';
import type { Bookmark, EntityType, List, Note, ScheduleOption, SyncChange, Task } from '../src/db/records';
import { newId } from '../src/lib/ids';

// What somebody can put into a row that others see.

export const AT = '2026-03-10T07:00:00.000Z';
export const DAY = '2026-03-10';
const place = { dateString: DAY, listId: null, sortKey: 'a1', sortKeyUpdatedAt: AT, createdDate: AT, updatedDate: AT };
const pin = { pinned: true, pinnedUpdatedAt: AT, dateStringUpdatedAt: AT };

/** Each kind of row with a value in every field. */
export const ROWS: Record<Exclude<EntityType, 'settings'>, object> = {
  task: taskToPayload({
    ...place,
    ...pin,
    text: 'Task',
    firstDueDate: DAY,
    completed: false,
    completedUpdatedAt: AT,
    time: AT,
    scheduleOptionId: newId(),
    assigneeUserIds: [],
    assigneesUpdatedAt: AT,
  } as unknown as Task),
  note: noteToPayload({
    ...place,
    ...pin,
    title: 'Note',
    body: '<p>Note</p>',
    bodyCrdt: 'AAA=',
    bodyCrdtUpdatedAt: AT,
    archivedUpdatedAt: AT,
  } as Note),
  bookmark: bookmarkToPayload({ ...place, label: 'Bookmark' } as Bookmark),
  list: listToPayload({
    list: 'List',
    color: '#123456',
    hiddenFromAll: false,
    sortKey: 'a1',
    sortKeyUpdatedAt: AT,
    sortMode: 'manual',
    sortModeUpdatedAt: AT,
  } as List),
  schedule_option: scheduleOptionToPayload({
    text: 'Soon',
    type: 'offset',
    offset: 60,
    time: '09:00',
    sortKey: 'a1',
    sortKeyUpdatedAt: AT,
  } as ScheduleOption),
};

const WORDS = ['x', '2026-13-45', 'constructor', '__proto__'];
const TEXTS = ['text', 'title', 'body', 'label', 'list'];
/** Ids, and names of choices that a later version may add. */
const NAMES = ['listId', 'scheduleOptionId', 'sortMode'];
const kindOf = (value: unknown) => (Array.isArray(value) ? 'array' : typeof value);

export interface Trap {
  field: string;
  change: SyncChange;
}

/** A row for each field and each value that the field cannot hold, sound in all else. */
export function* traps(): Generator<Trap> {
  for (const [entityType, row] of Object.entries(ROWS) as Array<[EntityType, Record<string, unknown>]>)
    for (const field of Object.keys(row)) {
      const isHarmless = (word: string) =>
        // The letters happen to make a place like any other.
        TEXTS.includes(field) || (field === 'sortKey' && word === 'constructor');
      const words = (NAMES.includes(field) ? WORDS.slice(2) : WORDS).filter((word) => !isHarmless(word));
      const own = row[field] === null ? 'string' : kindOf(row[field]);
      const others = [5, true, { a: 1 }, ['__proto__', 5]].filter((value) => kindOf(value) !== own);
      if (field === 'sortKey') words.push('a0 b');
      for (const value of [...words, ...others]) {
        const payload = { ...row, [field]: value };
        yield { field, change: { entityType, entityId: newId(), operation: 'insert', payload, clientTimestamp: AT } };
      }
    }
}
