import type { List, Task } from '../db/records';

/** One list's dot under a day. */
export interface DayDot {
  id: string;
  color: string;
  /** On a past day: the list has nothing left to do there. */
  done?: true;
}

type DayTask = Pick<Task, 'listId' | 'completed'>;
type DotList = Pick<List, 'id' | 'color'>;

const MISSING_LIST_DOT_COLOR = '#F1FD9A';
const CACHED_KEYS = 500;

interface Answer {
  lists: readonly DotList[];
  todayDate: string | null;
  dots: DayDot[];
}

function dotsOf(dayTasks: readonly DayTask[], past: boolean, colors: Map<string, string>): DayDot[] {
  const open = new Set<string>();
  const ids = new Set<string>();
  for (const { listId, completed } of dayTasks) {
    if (!listId) continue;
    ids.add(listId);
    if (!completed) open.add(listId);
  }
  return [...ids].sort().map((id) => {
    const color = colors.get(id);
    const dot = color === undefined ? { id: `missing:${id}`, color: MISSING_LIST_DOT_COLOR } : { id, color };
    return past && !open.has(id) ? { ...dot, done: true } : dot;
  });
}

/**
 * The dots of a day. A day whose dots did not change gets the very list that it had, so its cell is not drawn again.
 * The caches belong to the selector made: make one and share it.
 */
export function createDayDotsSelector() {
  let knownLists: readonly DotList[] | null = null;
  let colors = new Map<string, string>();
  const byKey = new Map<string, DayDot[]>();
  // Every cell asks at every change of the store, and nearly always its day's tasks are the same record as before.
  const byTasks = new WeakMap<readonly DayTask[], Answer>();

  return (
    dateString: string,
    dayTasks: readonly DayTask[],
    lists: readonly DotList[],
    todayDate: string | null,
  ): DayDot[] => {
    const last = byTasks.get(dayTasks);
    if (last && last.lists === lists && last.todayDate === todayDate) return last.dots;

    if (lists !== knownLists) {
      colors = new Map(lists.map(({ id, color }) => [id, color ?? '']));
      knownLists = lists;
    }
    const made = dotsOf(dayTasks, !!todayDate && dateString < todayDate, colors);
    const key = JSON.stringify([dateString, made]);
    const dots = byKey.get(key) ?? made;
    byKey.set(key, dots);
    if (byKey.size > CACHED_KEYS) byKey.delete(byKey.keys().next().value!);
    byTasks.set(dayTasks, { lists, todayDate, dots });
    return dots;
  };
}
