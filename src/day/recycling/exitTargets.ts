import type { DayRow } from '../../daylist/dayRow';
import { type Landing, landedOrder } from '../../daylist/hideCompleted';
import { collapseOffsets, landingOffsets } from './cellFolds';

// Where the cells of a list move while completed rows leave the list or "go home", that is, move to their sorted place.

type Ids = ReadonlySet<string>;

/** A row on its way out of its slot. */
export interface ExitEntry {
  /** "hold": waits for its strike-through. "folding": fades out. "folded": is invisible and waits for other rows. */
  phase: 'hold' | 'folding' | 'folded';
  /** The timer that ends the phase "folding". */
  timer?: ReturnType<typeof setTimeout>;
  /** Whether the row folds away together with all other completed rows. */
  batch?: boolean;
  /** Whether the row reappears in another slot instead of leaving the page. */
  home?: boolean;
  /** Only with `home`: true if the row was completed, false if it was reopened. */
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

/**
 * Rows below a gap move up. A row that is to move to its sorted place fades out where it is, while the others slide to
 * their new slots.
 */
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
