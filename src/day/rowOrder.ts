import { trailingDays } from '../daylist/carriedOver';
import { isKnownListSortMode, type ListSortMode } from '../db/listSortModes';
import type { NewTaskPosition } from '../db/records';
import { parseUtcMillis } from '../db/values';
import { compareText } from '../lib/sortKeys';

// The order of a day's rows: pinned, then open, then completed, each zone by the sort mode. Rows that the page already
// shows keep their places; only rows new to a zone are placed by the mode.

/** The fields of a task, note or bookmark that sorting needs. */
export interface SortableRow {
  id: string;
  completed?: boolean;
  pinned?: boolean;
  sortKey?: string | null;
  createdDate?: string;
  updatedDate?: string;
  time?: string | null;
  firstDueDate?: string | null;
  text?: string;
  title?: string;
  label?: string;
}

export type Sorted<Row> = Row & { sortOrder: number };

export interface SortOptions {
  newTaskPosition?: NewTaskPosition;
  todayDate?: string;
}

export interface SortResult<Row> {
  sortedTasksByMode: Array<Sorted<Row>>;
  /** The rows that were already completed at the first sort. The caller passes them to every later sort. */
  initiallyCompletedTasks: Array<Sorted<Row>>;
}

type Compare = (a: SortableRow, b: SortableRow) => number;

const isKey = (key: unknown): key is string => typeof key === 'string' && key !== '';

/** Compares two sort keys by their code units. A missing key comes last. */
export function compareSortKey(a: string | null | undefined, b: string | null | undefined): number {
  if (isKey(a) && isKey(b)) return compareText(a, b);
  return Number(isKey(b)) - Number(isKey(a));
}

const byLocale = new Intl.Collator().compare;
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const newestFirst: Compare = (a, b) => byLocale(textOf(b.createdDate), textOf(a.createdDate));
const displayText = (row: SortableRow) => row.text ?? row.title ?? row.label ?? '';
const openFirst: Compare = (a, b) => Number(!!a.completed) - Number(!!b.completed);
const byId: Compare = (a, b) => compareText(a.id, b.id);
const byKey: Compare = (a, b) => compareSortKey(a.sortKey, b.sortKey) || byId(a, b);

/** Sorts rows with a reminder first, the earliest on top. */
export function compareByReminder(a: SortableRow, b: SortableRow): number {
  const [first, second] = [textOf(a.time), textOf(b.time)];
  if (!first !== !second) return first ? -1 : 1;
  if (first !== second) {
    // The service writes the same instant in more than one form, so comparing only the texts could misplace a reminder.
    const difference = parseUtcMillis(first) - parseUtcMillis(second);
    const order = Number.isNaN(difference) ? byLocale(first, second) : difference;
    if (order) return order;
  }
  return newestFirst(a, b);
}

function compareCarried(todayDate: string | undefined, direction: 1 | -1): Compare {
  return (a, b) =>
    direction * (trailingDays(a, todayDate) - trailingDays(b, todayDate)) ||
    compareSortKey(a.sortKey, b.sortKey) ||
    newestFirst(a, b) ||
    byId(a, b);
}

/** The comparisons of all sort modes but manual order. */
const COMPARISONS: Record<Exclude<ListSortMode, 'manual'>, (todayDate: string | undefined) => Compare> = {
  created: () => newestFirst,
  updated: () => (a, b) => byLocale(textOf(b.updatedDate), textOf(a.updatedDate)),
  alphabetical: () => (a, b) => byLocale(displayText(a), displayText(b)),
  reminder: () => compareByReminder,
  carriedMost: (todayDate) => compareCarried(todayDate, -1),
  carriedLeast: (todayDate) => compareCarried(todayDate, 1),
};

export interface Zones<Row> {
  pinned: Row[];
  unpinned: Row[];
  completed: Row[];
}

const ZONES = ['pinned', 'unpinned', 'completed'] as const;

/** A completed row belongs to the completed zone, even if it is pinned. */
export function zoneOf(row: Pick<SortableRow, 'completed' | 'pinned'>): keyof Zones<unknown> {
  return row.completed ? 'completed' : row.pinned ? 'pinned' : 'unpinned';
}

function partitionByZone<Row extends SortableRow>(rows: readonly Row[]): Zones<Row> {
  const zones: Zones<Row> = { pinned: [], unpinned: [], completed: [] };
  for (const row of rows) zones[zoneOf(row)].push(row);
  return zones;
}

const numbered = <Row extends SortableRow>(rows: readonly Row[]): Array<Sorted<Row>> =>
  rows.map((row, sortOrder) => ({ ...row, sortOrder }));

const idsOf = (rows: readonly SortableRow[]) => new Set(rows.map(({ id }) => id));

/** Splits the rows into those of the previous order, which stay in that order, and new ones. */
function splitKept<Row extends SortableRow>(rows: readonly Row[], previous: readonly SortableRow[]) {
  const byId = new Map(rows.map((row) => [row.id, row]));
  const known = idsOf(previous);
  return {
    kept: previous.flatMap(({ id }) => byId.get(id) ?? []),
    fresh: rows.filter(({ id }) => !known.has(id)),
  };
}

function insertBefore<Row>(rows: Row[], row: Row, isPlace: (other: Row) => boolean): void {
  const index = rows.findIndex(isPlace);
  rows.splice(index < 0 ? rows.length : index, 0, row);
}

export interface ZoneSort<Row> {
  rows: readonly Row[];
  mode: string;
  /** The rows of this zone as the page last showed them, with `completed` and `pinned` as they were then. */
  previous: readonly SortableRow[];
  /** Rows that were already completed at the first sort. Rows that are completed later go above them. */
  held: readonly SortableRow[];
  newTaskPosition?: NewTaskPosition;
  /** Ids of the rows that were completed until now. If one is reopened, it returns to the place of its sort key. */
  previouslyCompleted?: ReadonlySet<string>;
  todayDate?: string;
}

function sortSlabByMode<Row extends SortableRow>(zone: ZoneSort<Row>): Array<Sorted<Row>> {
  const { rows, mode, previous, held, todayDate } = zone;
  // Another version of the app may have stored a sort mode that this one does not know. The rows are not sorted then.
  if (!isKnownListSortMode(mode)) return numbered(rows);
  if (mode === 'manual') return sortTasksByCustomOrder(zone);
  const compare = COMPARISONS[mode](todayDate);
  if (!previous.length) return numbered(rows.toSorted((a, b) => openFirst(a, b) || compare(a, b)));

  const { kept, fresh } = splitKept(rows, previous);
  const heldIds = idsOf(held);
  for (const row of fresh) insertBefore(kept, row, (other) => heldIds.has(other.id) || compare(row, other) < 0);
  return numbered(kept);
}

type ManualZone<Row> = Pick<ZoneSort<Row>, 'rows' | 'previous' | 'newTaskPosition' | 'previouslyCompleted'>;

/** Sorts the rows of one zone (pinned, open or completed) in the order that the user gave them by hand. */
function sortTasksByCustomOrder<Row extends SortableRow>(zone: ManualZone<Row>): Array<Sorted<Row>> {
  const { rows, previous, newTaskPosition, previouslyCompleted } = zone;
  const byHand: Compare = (a, b) => openFirst(a, b) || byKey(a, b);
  if (!previous.length) return numbered(rows.toSorted(byHand));

  const { kept, fresh } = splitKept(rows, previous);
  const returns = ({ id }: Row) => !!previouslyCompleted?.has(id);
  const added = fresh.filter((row) => !returns(row)).sort(byHand);
  const wasCompleted = new Map(previous.map(({ id, completed }) => [id, !!completed]));
  const firstDone = kept.findIndex(({ id }) => wasCompleted.get(id));
  const keptOpen = firstDone < 0 ? kept : kept.slice(0, firstDone);
  const keptDone = firstDone < 0 ? [] : kept.slice(firstDone);
  const newOpen = added.filter(({ completed }) => !completed);
  const newDone = added.filter(({ completed }) => completed);

  const open = newTaskPosition === 'bottom' ? [...keptOpen, ...newOpen] : [...newOpen, ...keptOpen];
  const list = [...open, ...newDone, ...keptDone];
  for (const row of fresh.filter(returns).sort(byKey)) insertBefore(list, row, (other) => byKey(other, row) > 0);
  return numbered(list);
}

/** Pass the result of the last sort, unchanged, as `previous`. Without it, all rows are sorted afresh. */
export function sortTasksByMode<Row extends SortableRow>(
  rows: readonly Row[] = [],
  mode = 'manual',
  previous: readonly SortableRow[] | null = [],
  initiallyCompleted: readonly SortableRow[] | null = [],
  { newTaskPosition = 'top', todayDate }: SortOptions = {},
): SortResult<Row> {
  const zones = partitionByZone(rows);
  const before = partitionByZone(previous ?? []);
  const completedBefore = idsOf(before.completed);
  const sorted = ZONES.flatMap((zone) => {
    const there = idsOf(before[zone]);
    return sortSlabByMode({
      rows: zones[zone],
      mode,
      previous: before[zone],
      held: (initiallyCompleted ?? []).filter(({ id }) => there.has(id)),
      newTaskPosition,
      previouslyCompleted: zone === 'completed' ? undefined : completedBefore,
      todayDate,
    });
  });
  // The rows were numbered from 0 in each zone, and now get numbers across all zones. They are copies, safe to change.
  const sortedTasksByMode = sorted.map((row, sortOrder) => Object.assign(row, { sortOrder }));
  return {
    sortedTasksByMode,
    initiallyCompletedTasks: previous?.length ? [] : sortedTasksByMode.filter(({ completed }) => completed),
  };
}

/**
 * The rows that have to move to the place of their sort key: shown rows whose key has changed, and new rows whose key
 * puts them elsewhere than `newTaskPosition`, the top or bottom of their zone.
 */
export function movedRowIds(
  rows: readonly SortableRow[],
  shown: readonly SortableRow[],
  newTaskPosition: NewTaskPosition,
): Set<string> {
  const shownKeys = new Map(shown.map(({ id, sortKey }) => [id, sortKey ?? null]));
  const isShown = ({ id }: SortableRow) => shownKeys.has(id);
  const moved = rows.filter((row) => isShown(row) && shownKeys.get(row.id) !== (row.sortKey ?? null));
  const zones = partitionByZone(rows);
  for (const zone of [zones.pinned, zones.unpinned]) {
    const fresh = zone.filter((row) => !isShown(row));
    if (!fresh.length) continue;
    const keys = zone.filter(isShown).map(({ sortKey }) => sortKey);
    const isBeyond = newTaskPosition === 'bottom' ? -1 : 1;
    moved.push(...fresh.filter(({ sortKey }) => keys.some((key) => compareSortKey(sortKey, key) * isBeyond > 0)));
  }
  return new Set(moved.map(({ id }) => id));
}

/**
 * Sorts the rows as in `frozenIds`, the order that the page keeps for now. A row that `frozenIds` lacks stays right
 * below the row that precedes it in `rows`.
 */
export function holdFrozenOrder<Row extends { id: string }>(rows: readonly Row[], frozenIds: readonly string[]): Row[] {
  const frozen = new Set(frozenIds);
  const unnamed: Row[] = [];
  const groups = new Map<string, Row[]>();
  let group = unnamed;
  for (const row of rows) {
    if (frozen.has(row.id)) groups.set(row.id, (group = []));
    group.push(row);
  }
  return [...unnamed, ...[...frozen].flatMap((id) => groups.get(id) ?? [])];
}

/** Whether both arrays hold the same objects in the same order. */
export function sameRows(a: readonly unknown[] | null | undefined, b: readonly unknown[] | null | undefined): boolean {
  if (a === b) return true;
  return !!a && !!b && a.length === b.length && a.every((row, index) => row === b[index]);
}
