import { isAllClear } from '../../daylist/allClear';
import { type ModelFrame, transitionFor } from '../../daylist/dayListTransitions';
import type { DayRow } from '../../daylist/dayRow';
import { passingIds } from '../../daylist/heldOrder';
import { isCompletedToggle, placeReturned } from '../../daylist/hideCompleted';
import { arrivalAt, syncArrivalAt } from '../../daylist/rowArrivals';

type Ids = ReadonlySet<string>;
type Rows = readonly DayRow[];

const NO_IDS: Ids = new Set();

export interface PageFrame extends ModelFrame {
  /** Also the rows that the page hides, as they are now. */
  records: Rows;
  isActive: boolean;
}

/** What the list draws of a page. */
export interface Drawing {
  frame: PageFrame | null;
  /** The rows at the places where they stand, or are going. */
  standing: Rows;
  /** The rows in their cells: the same, and where they stood those that are on their way out. */
  rows: Rows;
  /** They leave, or come back in another place. */
  leaving: Ids;
}

export const NOTHING_DRAWN: Drawing = { frame: null, standing: [], rows: [], leaving: NO_IDS };

const isMarker = (row: DayRow) => isCompletedToggle(row) || isAllClear(row);
const idsOf = (rows: Rows) => rows.map(({ id }) => id);

/** The rows, with those of `ids` where they stood among them before. */
function withReturned(rows: Rows, before: Rows, ids: Ids, records: Rows): Rows {
  const known = new Map([...before, ...records, ...rows].map((row) => [row.id, row]));
  const returned = idsOf(before).filter((id) => ids.has(id));
  const all = [...new Set([...idsOf(rows), ...returned])];
  return placeReturned(all, new Set(returned), idsOf(before), () => true).map((id) => known.get(id) as DayRow);
}

/** While a strike is drawn its row stays where it is, and what counts the completed rows stays as it was. */
function heldRows({ standing }: Drawing, { rows, records }: PageFrame, struck: Ids): Rows {
  const markers = standing.filter(isMarker);
  const items = rows.filter((row) => !isMarker(row));
  return withReturned([...items, ...markers], standing, new Set([...struck, ...idsOf(markers)]), records);
}

/**
 * What is drawn next. `struck` are the tasks whose strike is being drawn, and `released` those that have waited for it: they
 * fold or go home. So do rows that the user has deleted or closed.
 */
export function nextDrawing(last: Drawing, frame: PageFrame, struck: Ids, released: Ids): Drawing {
  const { kind } = transitionFor(last.frame, frame, arrivalAt(), syncArrivalAt());
  if (kind === 'swap' || !frame.isActive) return { frame, standing: frame.rows, rows: frame.rows, leaving: NO_IDS };
  const waits = struck.size > 0 && kind !== 'collapse' && kind !== 'expand';
  const standing = waits ? heldRows(last, frame, struck) : frame.rows;

  const [before, after] = [idsOf(last.rows), idsOf(standing)];
  const stays = new Set(after);
  const going = new Set([...released, ...last.leaving]);
  const folds = kind === 'update' || kind === 'collapse';
  const gone = before.filter((id) => !stays.has(id) && (folds || going.has(id)));
  const leaving = new Set([...gone, ...passingIds(going, before, after)]);
  const rows = leaving.size ? withReturned(standing, last.rows, leaving, frame.records) : standing;
  return { frame, standing, rows, leaving };
}
