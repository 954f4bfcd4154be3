// A row that somebody else added stays new until the user has seen it during a visit. A visit is the time for which
// the home screen shows the same day, list and mode.

/** How long a slide between two pages takes. A shorter stay does not count as looking. */
const PAGE_SLIDE_MS = 300;

export interface VisitView {
  /** The day of the page shown; null in the notes view, which shows all days at once. */
  day: string | null;
  list: string | number | null;
  mode: 'mixed' | 'tasks' | 'notes';
}

/** A visit left by a change of day: its rows count as seen a moment later, unless the user comes straight back. */
export interface ParkedVisit {
  view: VisitView;
  since: number;
  ids: readonly string[];
  until: number;
}

export interface Visit {
  view: VisitView;
  since: number;
  /** New rows that were fully shown. */
  ids: readonly string[];
  parked: readonly ParkedVisit[];
}

export interface VisitStep {
  visit: Visit;
  seen: string[];
}

export function visitViewOf(shown: {
  selectedDate?: string | null;
  filterId?: string | number | null;
  separateNotes?: boolean;
  viewMode?: string | null;
}): VisitView {
  const { selectedDate, filterId, separateNotes, viewMode } = shown;
  const mode = !separateNotes ? 'mixed' : viewMode === 'notes' ? 'notes' : 'tasks';
  return { day: mode === 'notes' ? null : (selectedDate ?? null), list: filterId ?? null, mode };
}

export function newVisit(view: VisitView, nowMs: number): Visit {
  return { view, since: nowMs, ids: [], parked: [] };
}

/** Adds rows that were fully shown. A report that arrives after the day has changed is ignored. */
export function visitSaw(visit: Visit, ids: readonly string[], day: string): Visit {
  if (visit.view.day !== null && visit.view.day !== day) return visit;
  const all = new Set([...visit.ids, ...ids]);
  return all.size > visit.ids.length ? { ...visit, ids: [...all] } : visit;
}

const allIdsOf = (visit: Visit) => [...visit.ids, ...visit.parked.flatMap(({ ids }) => ids)];

const sameView = (a: VisitView, b: VisitView) => a.day === b.day && a.list === b.list && a.mode === b.mode;

export function visitMoved(visit: Visit, view: VisitView, nowMs: number): VisitStep {
  if (sameView(visit.view, view)) return { visit, seen: [] };
  if (visit.view.list !== view.list || visit.view.mode !== view.mode)
    return { visit: newVisit(view, nowMs), seen: allIdsOf(visit) };

  const { since, ids } = visit;
  const counts = nowMs - since >= PAGE_SLIDE_MS && ids.length > 0;
  const left = { view: visit.view, since, ids, until: nowMs + PAGE_SLIDE_MS };
  const parked = counts ? [...visit.parked, left] : visit.parked;
  const resumed = parked.find((other) => sameView(other.view, view));
  if (!resumed) return { visit: { ...newVisit(view, nowMs), parked }, seen: [] };
  const others = parked.filter((other) => other !== resumed);
  return { visit: { view, since: resumed.since, ids: resumed.ids, parked: others }, seen: [] };
}

export function visitTicked(visit: Visit, nowMs: number): VisitStep {
  const over = visit.parked.filter(({ until }) => until <= nowMs);
  if (!over.length) return { visit, seen: [] };
  const parked = visit.parked.filter(({ until }) => until > nowMs);
  return { visit: { ...visit, parked }, seen: over.flatMap(({ ids }) => ids) };
}

export function visitLeft(visit: Visit, nowMs: number): VisitStep {
  return { visit: newVisit(visit.view, nowMs), seen: allIdsOf(visit) };
}

/** When the rows of the next parked visit will count as seen; null if no visit is parked. */
export function visitDeadline({ parked }: Visit): number | null {
  return parked.length ? Math.min(...parked.map(({ until }) => until)) : null;
}
