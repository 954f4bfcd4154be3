import type { DayBuckets, Task } from '../db/records';
import type { RightsRow } from './sharingRights';
import type { RootState } from './state';

// What the viewer gate reads from the state before it lets a write pass. Missing data never blocks a write.

type Resource = string | null | undefined;

/** Who may dispatch an action. */
export interface Rights<Payload = any> {
  /** The lists and notes that the action touches: a viewer of any of them may not dispatch it. */
  touches?(state: RootState, payload: Payload): Resource[];
  /** The row that the action may move to another list. Rows must not move between lists of different owners. */
  moves?(state: RootState, payload: Payload): StoredRow | undefined;
  /** The rows whose manual order the action changes. A list's owner can forbid its editors to reorder rows. */
  places?(state: RootState, payload: Payload): RightsRow[];
  /** The list whose settings the action changes: only its owner may do that. */
  settingsOf?(payload: Payload): Resource;
}

/**
 * For actions that need no permission: they change only the user's own data, or follow up a change that was already
 * allowed.
 */
export const ANYONE: Rights = {};

interface StoredRow extends RightsRow {
  id: string;
  sortKey?: string | null;
  updatedDate?: string;
}

type Rows = 'tasks' | 'notes' | 'bookmarks';
const KIND = { tasks: 'task', notes: 'note', bookmarks: 'bookmark' };

/** The fields by which a payload names a row and the list it goes to. */
interface RowPayload {
  id?: string;
  dateString?: string;
  listId?: string | null;
}

const bucketsOf = (state: RootState, rows: Rows) =>
  (state[rows] as unknown as Record<string, DayBuckets<StoredRow>> | undefined)?.[rows] ?? {};

/** Searches the given day if the store has it, otherwise all days. */
function findRow(state: RootState, rows: Rows, id: unknown, dateString?: string): StoredRow | undefined {
  const buckets = bucketsOf(state, rows);
  const named = dateString ? buckets[dateString] : undefined;
  for (const bucket of named ? [named] : Object.values(buckets)) {
    const row = bucket.find((candidate) => candidate.id === id);
    if (row) return row;
  }
  return undefined;
}

export const storedRow =
  <Row extends StoredRow = StoredRow>(rows: Rows) =>
  (state: RootState, { id, dateString }: RowPayload): Row | undefined =>
    findRow(state, rows, id, dateString) as Row | undefined;

/** Finds the stored row that a payload names. Used as `places` in an action's rights. */
export const placeOf =
  (rows: Rows) =>
  (state: RootState, payload: RowPayload): RightsRow[] => {
    const row = storedRow(rows)(state, payload);
    return row ? [{ ...row, _kind: KIND[rows] }] : [];
  };

type Touches = (state: RootState, payload: RowPayload) => Resource[];

export const givenList: Touches = (_state, { listId }) => [listId];

export const storedList =
  (rows: Rows): Touches =>
  (state, payload) => [storedRow(rows)(state, payload)?.listId];

export const storedOrGivenList =
  (rows: Rows): Touches =>
  (state, payload) => [...storedList(rows)(state, payload), payload.listId];

export const noteItselfThen =
  (lists: Touches): Touches =>
  (state, payload) => [payload.id, ...lists(state, payload)];

/** The tasks that get a new sort key when the user reorders a day, each with its list. */
export function loggedReorderRows(
  state: RootState,
  { dateString, tasks, logReorder }: { dateString: string; tasks: Task[]; logReorder?: boolean },
): RightsRow[] {
  if (!logReorder || !Array.isArray(tasks)) return [];
  const stored = new Map(bucketsOf(state, 'tasks')[dateString ?? '']?.map((row) => [row.id, row]));
  return tasks
    .filter((task) => !stored.has(task.id) || stored.get(task.id)?.sortKey !== task.sortKey)
    .map((task) => ({
      _kind: 'task',
      id: task.id,
      listId: 'listId' in task ? task.listId : findRow(state, 'tasks', task.id, dateString)?.listId,
    }));
}

export function listOfTask(state: RootState, taskId: string | undefined): Resource {
  return findRow(state, 'tasks', taskId)?.listId;
}
