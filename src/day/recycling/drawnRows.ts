import { type ModelFrame, type ModelTransition, transitionFor } from '../../daylist/dayListTransitions';
import type { DayRow } from '../../daylist/dayRow';
import { passingIds } from '../../daylist/heldOrder';
import { isCompletedToggle, placeReturned } from '../../daylist/hideCompleted';
import { arrivalAt, syncArrivalAt } from '../../daylist/rowArrivals';
import type { Entrance, Exit, Travel } from '../../daylist/rowMotion';
import { sameRows } from '../rowOrder';

type Ids = ReadonlySet<string>;
type Rows = readonly DayRow[];

const NO_IDS: Ids = new Set();
const NOBODY: Drawing['leaving'] = new Map();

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
  /** How they leave; some come back in another place. */
  leaving: ReadonlyMap<string, Exit>;
  /** How the others get to their places. */
  travel: Travel;
  /** Rows that come in, and how. */
  entering: Ids;
  entrance: Entrance;
}

const atRest = (frame: PageFrame | null, rows: Rows, entering = NO_IDS): Drawing => ({
  ...{ frame, rows, standing: rows, leaving: NOBODY },
  ...{ travel: 'still', entering, entrance: 'rise' },
});

/** Without one rows are there at once, unless others fold meanwhile. */
const SCENES: Partial<Record<ModelTransition['kind'], Pick<Drawing, 'travel' | 'entrance'>>> = {
  arrival: { travel: 'settle', entrance: 'rise' },
  sync: { travel: 'settle', entrance: 'rise' },
  collapse: { travel: 'close', entrance: 'fade' },
  expand: { travel: 'close', entrance: 'fade' },
};

export const NOTHING_DRAWN = atRest(null, []);

/** Once those that were on their way out have gone. */
export const afterLeave = ({ frame, standing }: Drawing) => atRest(frame, standing);

const idsOf = (rows: Rows) => rows.map(({ id }) => id);
const kept = <Row>(last: readonly Row[], next: readonly Row[]) => (sameRows(last, next) ? last : next);

/** The rows, with those of `ids` where they stood among them before. */
function withReturned(rows: Rows, before: Rows, ids: Ids, records: Rows): Rows {
  const known = new Map([...before, ...records, ...rows].map((row) => [row.id, row]));
  const returned = idsOf(before).filter((id) => ids.has(id));
  const all = [...new Set([...idsOf(rows), ...returned])];
  return placeReturned(all, new Set(returned), idsOf(before), () => true).map((id) => known.get(id) as DayRow);
}

/** While a strike is drawn its row stays where it is, and what counts the completed rows stays as it was. */
function struckRows({ standing }: Drawing, { rows, records }: PageFrame, struck: Ids): Rows {
  const toggle = standing.filter(isCompletedToggle);
  const items = rows.filter((row) => !isCompletedToggle(row));
  return withReturned([...items, ...toggle], standing, new Set([...struck, ...idsOf(toggle)]), records);
}

/** While the user holds a row no other one comes or goes: those that are drawn only show what has changed of them. */
export function heldDrawing(last: Drawing, { rows, records }: PageFrame): Drawing {
  const known = new Map([...records, ...rows].map((row) => [row.id, row]));
  const refreshed = (before: Rows) =>
    kept(
      before,
      before.map((row) => known.get(row.id) ?? row),
    );
  return { ...last, standing: refreshed(last.standing), rows: refreshed(last.rows) };
}

/**
 * What is drawn next. `struck` are the tasks whose strike is being drawn, and `released` those that have waited for it: they
 * fold or go home. So do rows that the user has deleted or closed.
 */
export function nextDrawing(last: Drawing, frame: PageFrame, struck: Ids, released: Ids): Drawing {
  const { kind, enter } = transitionFor(last.frame, frame, arrivalAt(), syncArrivalAt());
  if (!frame.isActive) return atRest(frame, frame.rows);
  if (kind === 'swap') return atRest(frame, frame.rows, new Set(enter === null ? [] : [enter]));
  const waits = struck.size > 0 && kind !== 'collapse' && kind !== 'expand';
  const standing = kept(last.standing, waits ? struckRows(last, frame, struck) : frame.rows);

  const [before, after] = [idsOf(last.rows), idsOf(standing)];
  const [drawn, stays] = [new Set(before), new Set(after)];
  const going = new Set([...released, ...last.leaving.keys()]);
  const folds = kind === 'update' || kind === 'collapse';
  const gone = before.filter((id) => !stays.has(id) && (folds || going.has(id)));
  const records = new Set(idsOf(frame.records));
  const exitOf = (id: string): Exit => (kind === 'collapse' ? 'fade' : records.has(id) ? 'fold' : 'leave');
  const leaving = new Map(
    [...gone, ...passingIds(going, before, after)].map((id) => [id, last.leaving.get(id) ?? exitOf(id)]),
  );

  const scene = SCENES[kind] ?? { travel: 'still', entrance: released.size ? 'rise' : 'still' };
  const entering = standing.filter((row) => !drawn.has(row.id));
  const rows = leaving.size ? withReturned(standing, last.rows, new Set(leaving.keys()), frame.records) : standing;
  return { frame, standing, rows: kept(last.rows, rows), leaving, ...scene, entering: new Set(idsOf(entering)) };
}
