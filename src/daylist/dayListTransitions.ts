import type { DayRow } from './dayRow';
import type { Arrival, SyncArrival } from './rowArrivals';

// The transitions by which the list view gets from one model to the next.

const TRANSITION_SWAP = 'swap';
const TRANSITION_ARRIVAL = 'arrival';
const TRANSITION_SYNC = 'sync';
const TRANSITION_COLLAPSE = 'collapse';
const TRANSITION_EXPAND = 'expand';
const TRANSITION_UPDATE = 'update';
const TRANSITIONS = [
  TRANSITION_SWAP,
  TRANSITION_ARRIVAL,
  TRANSITION_SYNC,
  TRANSITION_COLLAPSE,
  TRANSITION_EXPAND,
  TRANSITION_UPDATE,
] as const;

export interface ModelTransition {
  kind: (typeof TRANSITIONS)[number];
  /** A swap replaces all rows without animation, except for the row with this id, which is animated in. */
  enter: string | null;
}

/**
 * The parts of a page that are compared with the last model, to choose the animation. `rows` is compared by identity.
 */
export interface ModelFrame {
  rows: readonly DayRow[];
  /**
   * The page's day, list filter, sort mode and other settings in one text. When it changes, the list shows its new rows
   * without animation.
   */
  viewKey: string;
  /** Whether the page shows completed rows that it normally hides. */
  revealed: boolean;
}

type Previous = ModelFrame | null | undefined;

const holds = ({ rows }: ModelFrame, id: string) => rows.some((row) => row.id === id);

export function transitionFor(
  previous: Previous,
  next: ModelFrame,
  arrival: Pick<Arrival, 'id' | 'slide'> | null | undefined,
  syncArrival: SyncArrival | null | undefined,
): ModelTransition {
  const of = (kind: ModelTransition['kind'], enter: string | null = null) => ({ kind, enter });
  if (!previous) return of(TRANSITION_SWAP);
  const entering = arrival?.id && holds(next, arrival.id) && !holds(previous, arrival.id) ? arrival.id : null;
  if (previous.viewKey !== next.viewKey || (entering && !arrival?.slide)) return of(TRANSITION_SWAP, entering);
  if (previous.rows === next.rows) return of(TRANSITION_UPDATE);
  if (!!previous.revealed !== !!next.revealed) return of(next.revealed ? TRANSITION_EXPAND : TRANSITION_COLLAPSE);
  if (entering) return of(TRANSITION_ARRIVAL);
  return of(syncArrival ? TRANSITION_SYNC : TRANSITION_UPDATE);
}

/** Completed rows that have just been hidden. The view folds them away in an animation instead of dropping them. */
export function foldsFor(previous: Previous, next: ModelFrame, hiddenIds: ReadonlySet<string> | undefined): string[] {
  if (!previous || !hiddenIds?.size || previous.viewKey !== next.viewKey || previous.rows === next.rows) return [];
  const shown = new Set(next.rows.map(({ id }) => id));
  return previous.rows.map(({ id }) => id).filter((id) => hiddenIds.has(id) && !shown.has(id));
}

/** Returns the row with the list and the reminder that the user has picked while editing it. */
export function editedRow(
  row: DayRow | null | undefined,
  listId: string | null | undefined,
  time: string | null | undefined,
): DayRow | null {
  if (row?._kind === 'task') return { ...row, listId: listId || null, time: time || null };
  if (row?._kind === 'note') return { ...row, listId: listId || row.listId };
  return row ?? null;
}

/** Puts the edited row into `rows`. Returns the same array when that row is not in it. */
export function withEditedRow(rows: readonly DayRow[], edited: DayRow | null): readonly DayRow[] {
  const index = edited ? rows.findIndex(({ id }) => id === edited.id) : -1;
  return edited && index >= 0 ? rows.with(index, edited) : rows;
}
