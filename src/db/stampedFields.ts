import type { Bookmark, Note, ScheduleOption, StoredList, Task } from './records';

interface Rows {
  task: Task;
  note: Note;
  bookmark: Bookmark;
  list: StoredList;
  schedule_option: ScheduleOption;
}

/** These two change together with `updatedDate`, so their fields stand in a group in `rowChanges`. */
type Clocked = 'dateStringUpdatedAt' | 'bodyCrdtUpdatedAt';
type Stamp<Row> = Exclude<keyof Row & `${string}UpdatedAt`, Clocked>;

export interface StampedField {
  field: string;
  /** A field that is taken over together with `field`. */
  companion?: string;
  /** If true, a value without a timestamp counts for nothing: it never replaces another, and is forgotten with it. */
  strict?: boolean;
}

const SORT_KEY = { sortKeyUpdatedAt: { field: 'sortKey' } };
const PINNED = { pinnedUpdatedAt: { field: 'pinned', strict: true } };

/**
 * The fields with a timestamp of their own, by the name of that timestamp. They merge apart from the rest of their row,
 * here and at the service: a tick on one phone and a new text from another both last.
 */
export const STAMPED: { [Type in keyof Rows]: Record<Stamp<Rows[Type]>, StampedField> } = {
  task: {
    ...SORT_KEY,
    ...PINNED,
    completedUpdatedAt: { field: 'completed', companion: 'completedDate' },
    assigneesUpdatedAt: { field: 'assigneeUserIds', strict: true },
  },
  note: { ...SORT_KEY, ...PINNED, archivedUpdatedAt: { field: 'archivedDate', strict: true } },
  bookmark: SORT_KEY,
  list: { ...SORT_KEY, sortModeUpdatedAt: { field: 'sortMode', strict: true } },
  schedule_option: SORT_KEY,
};

export type StampedKind = keyof typeof STAMPED;

/** The stamps of tasks, notes and bookmarks, apart from `updatedDate`. */
export const ROW_STAMPS = Object.keys({ ...STAMPED.task, ...STAMPED.note }) as Array<Stamp<Task> | Stamp<Note>>;

/** For a write of the whole row, the day has a timestamp of its own as well. */
export const DAY_STAMP = { dateString: 'dateStringUpdatedAt', dateStringUpdatedAt: 'dateStringUpdatedAt' };

/** Maps each of these columns, and each of their timestamps, to the timestamp. */
export const stampOfColumns = (kind: StampedKind): Record<string, string> =>
  Object.fromEntries(
    Object.entries<StampedField>(STAMPED[kind]).flatMap(([stamp, { field, companion = field }]) =>
      [field, companion, stamp].map((column) => [column, stamp]),
    ),
  );

/** SQL assignments after which the service's values win against the stored ones. */
export const forgetStamps = (kind: StampedKind): string =>
  Object.entries<StampedField>(STAMPED[kind])
    .flatMap(([stamp, { field, strict }]) => [
      `${stamp} = NULL`,
      ...(strict ? [`${field} = ${field === 'pinned' ? 0 : 'NULL'}`] : []),
    ])
    .join(', ');
