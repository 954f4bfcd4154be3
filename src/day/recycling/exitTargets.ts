import type { DayRow } from '../../daylist/dayRow';
import { type Landing, landedOrder } from '../../daylist/hideCompleted';
import { collapseOffsets, landingOffsets } from './cellFolds';

// Where the cells of a list move while completed rows leave it, or go home: move to their sorted place.

type Ids = ReadonlySet<string>;

/** A row on its way out of its slot. */
export interface ExitEntry {
  /** Waits for its strike-through, fades out, or has faded and waits for the others. */
  phase: 'hold' | 'folding' | 'folded';
  /** Ends the fade. */
  timer?: ReturnType<typeof setTimeout>;
  /** The row folds together with the whole completed section. */
  batch?: boolean;
  /** The row reappears in another slot instead of leaving the page. */
  home?: boolean;
  /** With `home`, the state that the row has changed to. */
  completed?: boolean;
}

interface FoldState {
  folding: Ids;
  inPlace: Ids;
  returning: Ids;
  waiting: Ids;
}

/** How far cells are from their slots, in points, and which of them fade out. */
export interface VisualState {
  offsets: ReadonlyMap<string, number>;
  folding: Ids;
}

export const AT_REST: VisualState = { offsets: new Map(), folding: new Set() };

export function foldState(entries: ReadonlyMap<string, ExitEntry>): FoldState {
  const idsOf = (isMeant: (entry: ExitEntry) => boolean) =>
    new Set([...entries].filter(([, entry]) => isMeant(entry)).map(([id]) => id));
  const isGoing = ({ phase }: ExitEntry) => phase !== 'hold';
  return {
    folding: idsOf((entry) => !entry.home && isGoing(entry)),
    inPlace: idsOf((entry) => !!entry.batch && !entry.home && isGoing(entry)),
    returning: idsOf((entry) => !!entry.home && isGoing(entry)),
    waiting: idsOf((entry) => !!entry.home && !isGoing(entry)),
  };
}

export const landingOf = ({ folding, returning, waiting }: FoldState, homeOrder: readonly string[]): Landing => ({
  foldingIds: folding,
  returningIds: returning,
  waitingIds: waiting,
  homeOrder,
});

/** Rows below a gap move up. A row that goes home fades out in its place, while the others slide to their new slots. */
export function exitTargets(
  rows: readonly DayRow[],
  state: FoldState,
  homeOrder: () => readonly string[],
  rowHeight: number,
): VisualState {
  const { folding, inPlace, returning } = state;
  if (!returning.size) {
    return folding.size ? { offsets: collapseOffsets(rows, folding, rowHeight, inPlace), folding } : AT_REST;
  }
  const landed = landedOrder(rows, landingOf(state, homeOrder()));
  const lands = new Set(landed);
  const standing = rows.filter(({ id }) => returning.has(id) || (!lands.has(id) && !folding.has(id)));
  const ids = standing.map(({ id }) => id);
  const inPlaceIds = new Set([...inPlace, ...ids]);
  return {
    offsets: landingOffsets(rows, landed, { foldingIds: folding, inPlaceIds, rowHeight }),
    folding: new Set([...folding, ...ids]),
  };
}
