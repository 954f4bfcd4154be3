import type { Bookmark, DayBuckets, Note, Task } from '../db/records';
import { ROW_STAMPS } from '../db/stampedFields';
import { ARRIVAL_BAND_SLACK } from './rowMetrics';

// Rows that are being added to the day pages, or removed from them, at this moment. The whole app tracks at most one
// row added by the user, one group added by a sync, and one group that a sync removes.

/**
 * How long a row counts as arriving after the user has added it or, if it comes from a sync, after it has been drawn.
 */
const ARRIVAL_WINDOW_MS = 350;
const SYNC_ARRIVAL_MS = 2000;
/** Rows that fade out before a sync removes them are shown again after this time, if the sync has not ended by then. */
const SYNC_LEAVE_MAX_MS = 2000;

export interface Arrival {
  id: string;
  /** Whether the rows below slide to make room. */
  slide: boolean;
  until: number;
}

export interface SyncArrival {
  ids: ReadonlySet<string>;
  until: number;
}

let arrival: Arrival | null = null;
let syncArrival: SyncArrival | null = null;

export function announceArrival(id: string, { slide, now = Date.now() }: { slide: boolean; now?: number }): void {
  arrival = { id, slide, until: now + ARRIVAL_WINDOW_MS };
}

export function arrivalAt(now = Date.now()): Arrival | null {
  if (arrival && now > arrival.until) arrival = null;
  return arrival;
}

/** Tells the lists which rows a sync is about to add, change or remove. Returns false when there are none. */
export function announceSyncArrival(ids: ReadonlySet<string> | null | undefined, now = Date.now()): boolean {
  if (!ids?.size) return false;
  const live = syncArrivalAt(now);
  syncArrival = { ids: new Set([...(live?.ids ?? []), ...ids]), until: now + SYNC_ARRIVAL_MS };
  return true;
}

/** Call when the rows of a sync have been drawn. They stop counting as arriving a short time later. */
export function landSyncArrival(now = Date.now()): void {
  if (syncArrival) syncArrival = { ...syncArrival, until: Math.min(syncArrival.until, now + ARRIVAL_WINDOW_MS) };
}

export function syncArrivalAt(now = Date.now()): SyncArrival | null {
  if (syncArrival && now > syncArrival.until) syncArrival = null;
  return syncArrival;
}

/** The parts of the store that hold rows. A part that could not be read is missing. */
export interface RowSlices {
  tasks?: { tasks: DayBuckets<Task> };
  notes?: { notes: DayBuckets<Note> };
  bookmarks?: { bookmarks: DayBuckets<Bookmark> };
}

type AnyRow = Partial<Task & Note & Bookmark> & { id: string };

const rowMapsOf = ({ tasks, notes, bookmarks }: RowSlices): Array<DayBuckets<AnyRow> | undefined> => [
  tasks?.tasks,
  notes?.notes,
  bookmarks?.bookmarks,
];

const CLOCKS = ['updatedDate', ...ROW_STAMPS] as const;

/** Whether two versions of a row have the same timestamps. If so, no field with a timestamp has changed. */
export const hasSameClocks = (a: Partial<Task & Note>, b: Partial<Task & Note>): boolean =>
  CLOCKS.every((clock) => (a[clock] ?? null) === (b[clock] ?? null));

function rowChanged(before: AnyRow, after: AnyRow): boolean {
  return (
    !hasSameClocks(before, after) ||
    before.dateString !== after.dateString ||
    (before.listId ?? null) !== (after.listId ?? null) ||
    !!before.completed !== !!after.completed ||
    (before.archivedDate ?? null) !== (after.archivedDate ?? null)
  );
}

/** The rows that differ between two states; a row that moved to another day is changed, not removed. */
export function syncedRowChanges(before: RowSlices, after: RowSlices): { ids: Set<string>; removed: Set<string> } {
  const ids = new Set<string>();
  const removed = new Set<string>();
  const old = rowMapsOf(before);
  rowMapsOf(after).forEach((buckets, slice) => {
    if (!buckets) return;
    const known = old[slice] ?? {};
    // Most days have not changed: their arrays are the same, and are skipped.
    const rowsOf = (days: DayBuckets<AnyRow>, others: DayBuckets<AnyRow>) =>
      Object.keys(days).flatMap((day) => (days[day] === others[day] ? [] : days[day]));
    const gone = new Map(rowsOf(known, buckets).map((row) => [row.id, row]));
    for (const row of rowsOf(buckets, known)) {
      const previous = gone.get(row.id);
      if (!previous || rowChanged(previous, row)) ids.add(row.id);
      gone.delete(row.id);
    }
    for (const id of gone.keys()) {
      ids.add(id);
      removed.add(id);
    }
  });
  return { ids, removed };
}

/** How the list on the screen fades rows out, before the store loses them. */
export interface LeavePlayer {
  fade(removed: ReadonlySet<string>): { ids: readonly string[]; ms: number } | null;
  unfade(ids: readonly string[]): void;
}

interface Leave {
  ids: ReadonlySet<string>;
  /** A timer that shows the faded rows again if `settle` is never called. */
  watchdog: ReturnType<typeof setTimeout>;
}

let player: LeavePlayer | null = null;
let leave: Leave | null = null;

/**
 * Registers how the list on the screen fades rows out. The returned function unregisters it, unless another list has
 * replaced it since.
 */
export function setSyncLeave(registered: LeavePlayer): () => void {
  player = registered;
  return () => {
    if (player === registered) player = null;
  };
}

/**
 * Fades out the rows that a sync is about to remove; null when nothing fades. After the sync, call `settle`: it shows
 * the rows again, except those in `gone`, which the sync has removed.
 */
export function playSyncLeave(
  removed: ReadonlySet<string> | null | undefined,
): { ms: number; settle(gone?: ReadonlySet<string>): void } | null {
  if (!removed?.size || !player || leave) return null;
  const own = player;
  const fading = own.fade(removed);
  if (!fading?.ids.length) return null;

  const settle = (gone?: ReadonlySet<string>) => {
    if (leave !== current) return;
    clearTimeout(current.watchdog);
    leave = null;
    own.unfade(fading.ids.filter((id) => !gone?.has(id)));
  };
  const current: Leave = { ids: new Set(fading.ids), watchdog: setTimeout(settle, SYNC_LEAVE_MAX_MS) };
  leave = current;
  return { ms: fading.ms, settle };
}

/** The rows that are fading out now. */
export function syncLeavingIds(): ReadonlySet<string> | null {
  return leave?.ids ?? null;
}

type Rows = ReadonlyArray<{ id?: string }>;

export function leavingRowsOnScreen(list: {
  rows: Rows | null | undefined;
  removed: ReadonlySet<string> | null | undefined;
  offset: number;
  rowHeight: number;
  headerOffset: number;
  viewport: number;
}): string[] {
  const { rows, removed, offset, rowHeight, headerOffset, viewport } = list;
  if (!removed?.size || !rows || !(viewport > 0)) return [];
  return rows.flatMap(({ id }, index) => {
    const top = headerOffset + index * rowHeight - offset;
    return id && removed.has(id) && top + rowHeight > headerOffset && top < viewport ? id : [];
  });
}

/** How far the scroll offset must move so that the rows on screen stay where they are. */
export function arrivalScrollShift(lists: {
  before: Rows;
  after: Rows;
  offset: number;
  rowHeight: number;
  changed?: ReadonlySet<string> | null;
  /** The largest scroll offset that is possible with the new rows. */
  maxOffset?: number;
}): number {
  const { before, after, offset, rowHeight, changed, maxOffset } = lists;
  if (!before.length || !after.length || !(rowHeight > 0)) return 0;
  const slots = new Map(after.map(({ id }, index) => [id, index]));
  // Searches upwards for the first unchanged row that begins above the visible part of the list. The page must scroll
  // as far as this row moves.
  const lowest = Math.min(before.length - 1, Math.ceil((offset - ARRIVAL_BAND_SLACK) / rowHeight) - 1);
  for (let index = lowest; index >= 0; index--) {
    const { id } = before[index];
    const slot = id && !changed?.has(id) ? slots.get(id) : undefined;
    if (slot === undefined) continue;
    const shift = (slot - index) * rowHeight;
    return shift > 0 && maxOffset !== undefined ? Math.min(shift, Math.max(0, maxOffset - offset)) : shift;
  }
  return 0;
}
