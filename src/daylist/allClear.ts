import type { TFunction } from 'i18next';
import type { RowPlace } from '../store/refManager';
import { ROW_HEIGHT } from '../ui/uiConstants';

export const ALL_CLEAR_ID = 'all-clear';
export const ALL_CLEAR_KIND = 'allClear';
/** The height of the all-clear block. All other rows of a list are `ROW_HEIGHT` high. */
export const ALL_CLEAR_HEIGHT = 2 * ROW_HEIGHT;
export const ALL_CLEAR_PAD_TOP = 20;
export const ALL_CLEAR_MARK_SIZE = 26;

export interface AllClearRow {
  id: typeof ALL_CLEAR_ID;
  _kind: typeof ALL_CLEAR_KIND;
  completed: false;
  pinned: false;
  hint: string;
  /** Identifies the run of the block's entrance animation; 0 when there is none. */
  token: number;
  /** Whether the entrance animation has yet to be played. */
  enters: boolean;
}

interface CountedRow {
  _kind?: string;
  completed?: unknown;
}

interface DayTask {
  completed?: unknown;
  listId?: string | null;
}

export function isAllClear<Row extends { _kind?: string }>(row: Row | null | undefined): boolean {
  return row?._kind === ALL_CLEAR_KIND;
}

/** Counts tasks only, not notes or bookmarks. */
export function viewTaskCounts(rows: readonly CountedRow[]): { done: number; open: number } {
  const tasks = rows.filter((row) => row._kind === 'task');
  const done = tasks.filter((task) => task.completed).length;
  return { done, open: tasks.length - done };
}

/** Whether the all-clear block is drawn as the last row, below others. A page without rows shows it in the middle. */
export function allClearStands(rows: readonly CountedRow[], { completedShown }: { completedShown: boolean }): boolean {
  return rows.some((row) => !row.completed) || (completedShown && rows.length > 0);
}

/** Whether the check mark of the all-clear block would be in view if the block stood at `place`. */
export function allClearInSight(place: RowPlace | null | undefined): boolean {
  if (!place) return false;
  const top = place.top + ALL_CLEAR_PAD_TOP;
  return top >= place.bandTop && top + ALL_CLEAR_MARK_SIZE <= place.bandBottom;
}

/** The number of open tasks that the day has in other lists. Lists that are hidden from "All" do not count. */
export function openElsewhere(
  tasks: readonly DayTask[],
  { listId, hiddenListIds }: { listId: string; hiddenListIds: readonly string[] | ReadonlySet<string> },
): number {
  const hidden = new Set(hiddenListIds);
  return tasks.filter((task) => !task.completed && task.listId !== listId && !hidden.has(task.listId ?? '')).length;
}

/** The time of day by the local hour, 0 to 23. */
function allClearTail(hour: number): 'night' | 'morning' | 'afternoon' | 'evening' {
  if (hour < 5 || hour >= 22) return 'night';
  if (hour < 12) return 'morning';
  return hour < 17 ? 'afternoon' : 'evening';
}

export interface AllClearHint {
  done: number;
  hour: number;
  /** The name of the list by which the page is filtered; null under the "All" filter. */
  listName: string | null;
  openElsewhere: number;
}

export function allClearHint(t: TFunction, { done, hour, listName, openElsewhere: left }: AllClearHint): string {
  const tail =
    listName !== null && left > 0
      ? t('allClear.leftElsewhere', { count: left })
      : t(`allClear.tail.${allClearTail(hour)}`);
  return listName === null
    ? t('allClear.hintAll', { count: done, tail })
    : t('allClear.hintList', { count: done, list: listName, tail });
}
