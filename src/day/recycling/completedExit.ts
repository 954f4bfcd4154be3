import type { RefObject } from 'react';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { type SharedValue, withTiming } from 'react-native-reanimated';
import { isAllClear } from '../../daylist/allClear';
import type { DayRow } from '../../daylist/dayRow';
import { COMPLETED_TOGGLE_ID, isCompletedToggle, landedOrder } from '../../daylist/hideCompleted';
import { FOLD_MS } from '../../daylist/rowMetrics';
import { COLLAPSE_TIMING, FADE_TIMING, LAND_TIMING } from '../../daylist/rowMotion';
import { Strikes } from '../../daylist/strikes';
import { getState } from '../../store/access';
import { drawLater, isAnswering } from '../../ui/drawingTurns';
import { AT_REST, type ExitEntry, exitTargets, foldState, landingOf, type VisualState } from './exitTargets';

// A row that is completed or reopened keeps its slot until its strike-through is drawn. Then it folds away, or "goes
// home": it moves to its sorted place. Animated values do this; the page re-renders only when rows join or leave it.

/** A list cell's animated values, each with the last target that it was given. */
export interface ExitCell {
  /** How far the cell is below its slot, in points; negative when it is above. */
  offsetY: SharedValue<number>;
  /** How far the cell's row has faded out: 0 fully shown, 1 gone. */
  exit: SharedValue<number>;
  offset: number;
  faded: number;
}

export interface ExitController {
  /** Call when a row is completed while completed rows are hidden. */
  begin(id: string): void;
  /** Call when a row's completion changes while all rows are shown. */
  goHome(id: string, completed?: boolean): void;
  /** Cancels the row's exit. Returns false if there was none. */
  cancel(id: string): boolean;
  /** Call before the completed rows are hidden. */
  collapse(): void;
  /** Call before the completed rows are revealed. */
  expand(): void;
  /** Ends every exit at once. */
  flush(): void;
  /**
   * Call after every change of the page's rows. After `collapse`, returns how many rows begin to fold away together;
   * otherwise 0.
   */
  rowsChanged(): number;
  /** Sets the cell to the current state of its row. Returns a function that detaches it. */
  attach(id: string, cell: ExitCell): () => void;
  /** Call when the row's cell has been rendered in another slot. */
  settle(id: string): void;
  /** Whether the row is just appearing: a cell that is created for it now has to start invisible and fade in. */
  entering(id: string): boolean;
  visualState(): VisualState;
  /** True while rows animate, and until the page has rendered them at their new places. */
  isMoving(): boolean;
}

interface ExitInputs {
  /** Called right before rows begin to move, with their current places. */
  beforeFold?(state: VisualState): void;
  /** The rows that the page shows, with marker rows such as the toggle for completed ones. */
  rowsRef: RefObject<DayRow[]>;
  rowHeight: number;
  /** While this ref holds a value, no row begins to fold. */
  holdRef: RefObject<unknown>;
  homeRef: RefObject<{
    order(): string[];
    commit(returnedIds: readonly string[], landedOrder: readonly string[]): void;
  } | null>;
}

/** What the page needs for rendering: the completed rows that it must still show, and whether all are being hidden. */
interface Shown {
  leavingIds: ReadonlySet<string>;
  completedCollapsing: boolean;
}

/** The short time after the completed rows were revealed, during which new cells fade in. */
interface ExpandWindow {
  before: ReadonlySet<string>;
  allClearFrom: number;
  until: number;
}

type Timer = ReturnType<typeof setTimeout>;

const LAND_DELAY_MS = 150;
const EXPAND_WINDOW_MS = 300;

const EMPTY_IDS: ReadonlySet<string> = new Set();

/** Returns the same set when none of the ids is in it. */
function withoutIds(set: ReadonlySet<string>, ids: readonly string[]): ReadonlySet<string> {
  if (!ids.some((id) => set.has(id))) return set;
  const rest = new Set(set);
  for (const id of ids) rest.delete(id);
  return rest.size ? rest : EMPTY_IDS;
}

function standAtOnce(cell: ExitCell, offset: number, faded: number): void {
  if (cell.offset !== offset || cell.offsetY.get() !== offset) cell.offsetY.set(offset);
  if (cell.faded !== faded || cell.exit.get() !== faded) cell.exit.set(faded);
  cell.offset = offset;
  cell.faded = faded;
}

export class CompletedExit implements ExitController {
  private shown: Shown = { leavingIds: EMPTY_IDS, completedCollapsing: false };
  /** The state that the page was last given. It may be older than `shown`. */
  private told = this.shown;
  private isTellingLater = false;
  private listeners = new Set<() => void>();
  private entries = new Map<string, ExitEntry>();
  private cells = new Map<string, ExitCell>();
  /** Rows that have just reached their sorted place and are about to fade in there. */
  private arrivals = new Map<string, Timer>();
  private offsets: VisualState['offsets'] = AT_REST.offsets;
  private visual = AT_REST;
  private expandWindow: ExpandWindow | null = null;
  private isCollapsePending = false;
  private restFrame = 0;
  private strikes = new Strikes((ids) => {
    const stood = this.visual;
    for (const id of ids) this.fold(id, stood);
  });

  constructor(private readonly inputs: ExitInputs) {}

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };
  read = (): Shown => this.told;

  private show({ leavingIds, completedCollapsing }: Shown): void {
    if (leavingIds === this.shown.leavingIds && completedCollapsing === this.shown.completedCollapsing) return;
    this.shown = { leavingIds, completedCollapsing };
    if (this.isTellingLater) return;
    // After a touch, the page renders the store's changes in a later frame. It must learn in that same frame which rows
    // are still leaving, otherwise rows would jump.
    this.isTellingLater = isAnswering();
    if (this.isTellingLater) drawLater('page', this.tell);
    else this.tell();
  }

  private tell = (): void => {
    this.isTellingLater = false;
    this.told = this.shown;
    for (const listener of this.listeners) listener();
  };

  private keep(id: string): void {
    const { leavingIds } = this.shown;
    if (!leavingIds.has(id)) this.show({ ...this.shown, leavingIds: new Set([...leavingIds, id]) });
  }

  /** Lets the page drop these rows, or render them at their sorted places. */
  private release(ids: readonly string[], endsCollapse = false): void {
    const { leavingIds, completedCollapsing } = this.shown;
    this.show({
      leavingIds: withoutIds(leavingIds, ids),
      completedCollapsing: completedCollapsing && !endsCollapse,
    });
  }

  begin(id: string): void {
    const entry = this.entries.get(id);
    // Rows that fold as a group share one timer. It is not cleared here, because the others still need it.
    if (entry && !entry.batch) clearTimeout(entry.timer);
    this.hold(id, {});
  }

  goHome(id: string, completed = false): void {
    if (!this.entries.has(id)) this.hold(id, { home: true, completed });
  }

  private hold(id: string, kind: Pick<ExitEntry, 'home' | 'completed'>): void {
    this.entries.set(id, { ...kind, phase: 'hold' });
    this.strikes.add(id);
    this.keep(id);
  }

  /** `stood` tells where all rows were before the first row of the same group began to fold. */
  private fold(id: string, stood: VisualState): void {
    const entry = this.entries.get(id);
    if (entry?.phase !== 'hold') return;
    const { rowsRef, holdRef } = this.inputs;
    const rows = rowsRef.current;
    const index = rows.findIndex((row) => row.id === id);
    if (index < 0 || !!rows[index].completed !== (entry.home ? !!entry.completed : true)) {
      this.drop(id);
      return;
    }
    if (getState().nonPersistent.currentlyEditingTaskId || holdRef.current) {
      this.strikes.add(id);
      return;
    }
    entry.phase = 'folding';
    if (entry.home && this.landed().indexOf(id) === index) {
      this.drop(id);
      return;
    }
    this.inputs.beforeFold?.(stood);
    this.retarget();
    entry.timer = setTimeout(() => {
      if (this.entries.get(id) !== entry) return;
      entry.phase = 'folded';
      this.commitIfSettled();
    }, FOLD_MS);
  }

  private drop(id: string): void {
    this.entries.delete(id);
    this.release([id]);
    if (this.isFolding()) this.retarget();
  }

  private isFolding(): boolean {
    return [...this.entries.values()].some(({ phase }) => phase !== 'hold');
  }

  private homeOrder = (): readonly string[] => this.inputs.homeRef.current?.order() ?? [];

  private landed(): string[] {
    return landedOrder(this.inputs.rowsRef.current, landingOf(foldState(this.entries), this.homeOrder()));
  }

  /** Animates every cell to its current target. A cell that is already heading there just goes on. */
  private retarget(): void {
    const { rowsRef, rowHeight } = this.inputs;
    this.visual = exitTargets(rowsRef.current, foldState(this.entries), this.homeOrder, rowHeight);
    this.offsets = this.visual.offsets;
    for (const [id, cell] of this.cells) {
      if (this.arrivals.has(id)) continue;
      const offset = this.offsets.get(id) ?? 0;
      const faded = this.visual.folding.has(id) ? 1 : 0;
      if (cell.offset !== offset) {
        cell.offset = offset;
        cell.offsetY.set(withTiming(offset, COLLAPSE_TIMING));
      }
      if (cell.faded !== faded) {
        cell.faded = faded;
        cell.exit.set(withTiming(faded, FADE_TIMING));
      }
    }
  }

  /** When several rows fold away at overlapping times, they leave the page together once the last one is done. */
  private commitIfSettled(): void {
    const entries = [...this.entries];
    if (entries.some(([, { phase }]) => phase === 'folding')) return;
    const folded = entries.filter(([, { phase }]) => phase === 'folded');
    if (!folded.length) return;

    const returned = folded.filter(([, { home }]) => home).map(([id]) => id);
    const landed = returned.length ? this.landed() : [];
    for (const [id] of folded) this.entries.delete(id);
    this.offsets = AT_REST.offsets;
    for (const id of returned) this.arrive(id);
    if (returned.length) this.inputs.homeRef.current?.commit(returned, landed);
    this.release(
      folded.map(([id]) => id),
      folded.some(([, { batch }]) => batch),
    );
  }

  /** The row fades in once its cell has reached the new slot, or after a short delay if the cell does not move. */
  private arrive(id: string): void {
    clearTimeout(this.arrivals.get(id));
    const timer = setTimeout(() => {
      if (this.arrivals.get(id) !== timer) return;
      const cell = this.cells.get(id);
      if (cell) this.land(id, cell);
      else this.arrivals.delete(id);
    }, LAND_DELAY_MS);
    this.arrivals.set(id, timer);
  }

  private land(id: string, cell: ExitCell): void {
    clearTimeout(this.arrivals.get(id));
    this.arrivals.delete(id);
    cell.faded = 0;
    cell.exit.set(withTiming(0, LAND_TIMING));
  }

  rowsChanged(): number {
    if (this.isCollapsePending) {
      this.isCollapsePending = false;
      const count = this.startCollapse();
      if (count) return count;
    }
    if (this.isFolding()) {
      this.retarget();
      return 0;
    }
    this.visual = AT_REST;
    const isResting = [...this.cells.values()].every(({ offset, faded }) => !offset && !faded);
    if (!isResting && !this.restFrame) this.restFrame = requestAnimationFrame(this.rest);
    return 0;
  }

  private rest = (): void => {
    this.restFrame = 0;
    if (this.isFolding()) return;
    this.offsets = AT_REST.offsets;
    this.visual = AT_REST;
    for (const [id, cell] of this.cells) if (!this.arrivals.has(id)) standAtOnce(cell, 0, 0);
  };

  collapse(): void {
    const home = [...this.entries].filter(([, entry]) => entry.home);
    for (const [id, { timer }] of home) {
      clearTimeout(timer);
      this.entries.delete(id);
    }
    if (home.length) this.retarget();
    this.expandWindow = null;
    this.isCollapsePending = true;
    const ids = home.map(([id]) => id);
    this.show({ leavingIds: withoutIds(this.shown.leavingIds, ids), completedCollapsing: true });
  }

  private startCollapse(): number {
    const rows = this.inputs.rowsRef.current.filter(({ id }) => !this.entries.has(id));
    const completed = rows.filter((row) => row.completed);
    if (!completed.length) {
      this.release([], true);
      return 0;
    }
    const markers = rows.filter((row) => isCompletedToggle(row) || isAllClear(row));
    const hasOpenRows = rows.length > completed.length + markers.length;
    const leaving = hasOpenRows ? completed : [...completed, ...markers];
    const timer = setTimeout(() => {
      for (const entry of this.entries.values()) if (entry.timer === timer) entry.phase = 'folded';
      this.commitIfSettled();
    }, FOLD_MS);
    for (const { id } of leaving) this.entries.set(id, { phase: 'folding', batch: true, timer });
    this.inputs.beforeFold?.(this.visual);
    this.retarget();
    return leaving.length;
  }

  expand(): void {
    const rows = this.inputs.rowsRef.current;
    this.expandWindow = {
      before: new Set(rows.map(({ id }) => id)),
      allClearFrom: rows.findIndex(isAllClear),
      until: Date.now() + EXPAND_WINDOW_MS,
    };
  }

  private openWindow(): ExpandWindow | null {
    if (this.expandWindow && Date.now() > this.expandWindow.until) this.expandWindow = null;
    return this.expandWindow;
  }

  cancel(id: string): boolean {
    const entry = this.entries.get(id);
    if (!entry) return false;
    if (!entry.batch) clearTimeout(entry.timer);
    this.entries.delete(id);
    // Makes the rows that are about to fold wait until this row's strike-through has been removed.
    this.strikes.add(id);
    // This row no longer leaves its slot, so the other rows may have new places to move to.
    if (entry.phase !== 'hold' || (entry.home && this.isFolding())) this.retarget();
    const endsCollapse = !!entry.batch && ![...this.entries.values()].some(({ batch }) => batch);
    this.release([id], endsCollapse);
    this.commitIfSettled();
    return true;
  }

  flush(): void {
    this.isCollapsePending = false;
    this.strikes.end();
    const ids = [...this.entries.keys()];
    const wasFolding = this.isFolding();
    for (const { timer } of this.entries.values()) clearTimeout(timer);
    this.entries.clear();
    if (wasFolding) this.retarget();
    this.release(ids, true);
  }

  attach(id: string, cell: ExitCell): () => void {
    const entry = this.entries.get(id);
    const isEntering = this.entering(id);
    // A recycled cell may still be moving for the row that it showed before, so it is put in place at once.
    standAtOnce(cell, this.offsets.get(id) ?? 0, isEntering || (entry && entry.phase !== 'hold') ? 1 : 0);
    if (isEntering) this.land(id, cell);
    this.cells.set(id, cell);
    return () => {
      // Does nothing if the row has got another cell meanwhile.
      if (this.cells.get(id) === cell) this.cells.delete(id);
    };
  }

  settle(id: string): void {
    const cell = this.cells.get(id);
    if (!cell) return;
    if (this.arrivals.has(id)) this.land(id, cell);
    if (this.slideAllClear(id, cell)) return;
    const offset = this.offsets.get(id) ?? 0;
    if (cell.offset === offset) return;
    cell.offset = offset;
    cell.offsetY.set(offset);
  }

  /** When completed rows are revealed, the all-clear block below them slides down from its old place. */
  private slideAllClear(id: string, cell: ExitCell): boolean {
    const { rowsRef, rowHeight } = this.inputs;
    const index = rowsRef.current.findIndex((row) => row.id === id);
    const open = this.openWindow();
    if (!open || open.allClearFrom < 0 || index <= open.allClearFrom || !isAllClear(rowsRef.current[index]))
      return false;
    cell.offset = 0;
    cell.offsetY.set((open.allClearFrom - index) * rowHeight);
    cell.offsetY.set(withTiming(0, LAND_TIMING));
    open.allClearFrom = -1;
    return true;
  }

  entering(id: string): boolean {
    if (this.arrivals.has(id)) return true;
    if (this.entries.has(id) || id === COMPLETED_TOGGLE_ID) return false;
    const open = this.openWindow();
    return !!open && !open.before.has(id);
  }

  visualState(): VisualState {
    return this.visual;
  }

  isMoving(): boolean {
    return this.visual.folding.size > 0;
  }

  /**
   * Runs when the page unmounts or its `Activity` is hidden. Ends all exits, so that the page returns with its rows in
   * place.
   */
  close = (): void => {
    this.strikes.end();
    for (const { timer } of this.entries.values()) clearTimeout(timer);
    for (const timer of this.arrivals.values()) clearTimeout(timer);
    cancelAnimationFrame(this.restFrame);
    this.restFrame = 0;
    this.entries.clear();
    this.arrivals.clear();
    this.isCollapsePending = false;
    this.expandWindow = null;
    this.offsets = AT_REST.offsets;
    this.visual = AT_REST;
    this.show({ leavingIds: EMPTY_IDS, completedCollapsing: false });
  };
}

/**
 * Manages how completed rows leave a day page. Returns the completed rows that the page must still show, the
 * controller, and whether all completed rows are being hidden.
 */
export function useCompletedExit({
  rowsRef,
  rowHeight,
  holdRef,
  homeRef,
  beforeFold,
}: ExitInputs): [leavingIds: ReadonlySet<string>, exit: ExitController, completedCollapsing: boolean] {
  const exit = useMemo(
    () => new CompletedExit({ rowsRef, rowHeight, holdRef, homeRef, beforeFold }),
    [rowsRef, rowHeight, holdRef, homeRef, beforeFold],
  );
  const { leavingIds, completedCollapsing } = useSyncExternalStore(exit.subscribe, exit.read, exit.read);
  useEffect(() => exit.close, [exit]);
  return [leavingIds, exit, completedCollapsing];
}
