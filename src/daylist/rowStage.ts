import { makeMutable, type SharedValue, withTiming } from 'react-native-reanimated';
import { ROW_HEIGHT } from '../ui/uiConstants';
import type { DayListModel, RowFragment } from './dayListModel';
import { heldOrder, passingIds } from './heldOrder';
import { dropRange, moved, slotNear } from './rowDragGeometry';
import { DRAG_LIFT_MS, FOLD_GAP_MS } from './rowMetrics';
import {
  COLLAPSE_TIMING,
  comeBack,
  type Entrance,
  type Exit,
  enterAt,
  leave,
  lift,
  motionAt,
  moveUnseen,
  type RowMotion,
  standAt,
  type Travel,
  travelTo,
} from './rowMotion';
import { isInWindow, type RowRange } from './rowWindow';
import { StoodPlaces } from './stoodPlaces';
import { Strikes } from './strikes';

/** A row as the list shows it. For a moment it may be newer or older than the row in the model. */
export interface DrawnRow {
  row: RowFragment;
  /** Whether the row shows as completed. The page may not have confirmed the user's tap yet. */
  completed: boolean;
  slot: number;
  /** The slot that the row comes from. Until its move has ended, the row may be seen at either slot. */
  from: number;
  isLeaving: boolean;
  motion: RowMotion;
}

export interface Stage {
  rows: readonly DrawnRow[];
  /** The id of the last pinned row, which has the dividing line under it. */
  ruledId: string | null;
  /** The id of the row that is being dragged. It stays set until the dropped row has landed. */
  liftedId: string | null;
}

interface Scene {
  travel: Travel;
  entrance: Entrance;
  exit: Exit | null;
  /** Scroll anchoring: the page scrolls by as much as the rows in view are pushed, so that they stay in place. */
  scrollsAlong?: true;
}

const AT_ONCE: Scene = { travel: 'still', entrance: 'still', exit: null };
const SETTLING: Scene = { travel: 'settle', entrance: 'rise', exit: 'leave' };
const ARRIVAL: Scene = { ...SETTLING, scrollsAlong: true };
const SCENES: Record<string, Scene> = {
  swap: AT_ONCE,
  arrival: ARRIVAL,
  sync: ARRIVAL,
  collapse: { travel: 'close', entrance: 'fade', exit: 'fade' },
  expand: { travel: 'close', entrance: 'fade', exit: 'fade' },
};
/** After a completion: the row folds away, or moves to its sorted place, and the others close up. */
const RELEASE: Scene = { travel: 'close', entrance: 'rise', exit: 'fold' };
const REMOVAL: Scene = { travel: 'close', entrance: 'still', exit: 'leave' };

const NO_ROWS: ReadonlySet<string> = new Set();

export interface TouchedRow {
  drawn: DrawnRow;
  /** The row's top. If the row has just moved away from under the finger, this is its top before the move. */
  top: number;
  hasMoved: boolean;
}

interface Drag {
  id: string;
  slot: number;
  range: { first: number; last: number };
}

/**
 * Holds the rows as the list shows them. A tap or a drop shows at once (optimistic update). The page answers it with a
 * model that names the event's number, and from then on the list shows what the model says.
 */
export class RowStage {
  readonly height: SharedValue<number> = makeMutable(0);
  /** While the list grows, this is how far the content below it still has to slide. */
  below: SharedValue<number> = makeMutable(0);
  stage: Stage = { rows: [], ruledId: null, liftedId: null };
  reduceMotion = false;
  /** A page that is out of view applies every change without animation. */
  isActive = true;
  /** The slots that the list renders. Rows outside them move without animation. */
  drawnRange: RowRange = { first: 0, last: Number.POSITIVE_INFINITY };
  /** Scroll anchoring: scrolls by as much as the rows in view are about to be pushed, and returns that distance. */
  keepInView: (before: readonly RowFragment[], after: readonly RowFragment[]) => number = () => 0;

  private model: DayListModel | null = null;
  private known = new Map<string, RowFragment>();
  private lastSeq = 0;
  private asked = new Map<string, { completed: boolean; seq: number }>();
  private dropped: { order: string[]; seq: number } | null = null;
  private drag: Drag | null = null;
  private landingId: string | null = null;
  private landingTimer: ReturnType<typeof setTimeout> | undefined;
  private strikes = new Strikes((struck) => {
    if (!this.drag) this.lay(RELEASE, struck);
  });
  private stood = new StoodPlaces();
  private sweepTimer: ReturnType<typeof setTimeout> | undefined;
  private listeners = new Set<() => void>();

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };
  read = (): Stage => this.stage;

  /** Applies the page's next model. Returns how many rows are new or changed. */
  take(model: DayListModel): number {
    let changed = 0;
    const rows = new Map<string, RowFragment>();
    for (const row of model.rows) {
      const known = this.known.get(row.id);
      const isKnown = !!known && known.r === row.r;
      if (!isKnown) changed++;
      rows.set(row.id, isKnown ? known : row);
    }
    this.known = rows;
    this.model = model;

    const ack = model.ack ?? 0;
    for (const [id, { seq }] of this.asked) if (seq <= ack) this.asked.delete(id);
    const isDropAnswered = !!this.dropped && this.dropped.seq <= ack;
    if (isDropAnswered) this.dropped = null;

    const { transition } = model;
    if (transition === 'swap') {
      this.drag = null;
      this.strikes.end();
      this.stood.forget();
      this.lay(AT_ONCE);
    } else if (this.drag || (this.strikes.ids.size && transition !== 'collapse' && transition !== 'expand')) {
      this.refresh();
    } else {
      this.strikes.end();
      this.lay(this.sceneFor(model, isDropAnswered));
    }
    return changed;
  }

  private sceneFor({ transition, fold }: DayListModel, isDropAnswered: boolean): Scene {
    const announced = transition && SCENES[transition];
    if (announced) return announced;
    if (fold?.length) return RELEASE;
    // If the page refuses a drop, the row slides back instead of jumping.
    if (isDropAnswered) return SETTLING;
    return this.stage.rows.some(({ row, isLeaving }) => !isLeaving && !this.known.has(row.id)) ? REMOVAL : AT_ONCE;
  }

  private isCompleted(row: RowFragment): boolean {
    return this.asked.get(row.id)?.completed ?? !!row.c;
  }

  /** Updates the contents of the rows, but not their places. */
  private refresh(): void {
    const rows = this.stage.rows.map((drawn) => {
      const row = this.known.get(drawn.row.id);
      if (!row) return this.refreshGone(drawn);
      // The toggle's count changes only once the completed rows have folded away.
      if (row.k === 'toggle' && this.strikes.ids.size) return drawn;
      const completed = this.isCompleted(row);
      return row === drawn.row && completed === drawn.completed ? drawn : { ...drawn, row, completed };
    });
    this.show({ rows });
  }

  /**
   * A row that the newest model no longer has: if it was just ticked, it stays until its strike-through is drawn.
   * Otherwise it fades out at once.
   */
  private refreshGone(drawn: DrawnRow): DrawnRow {
    const { row, isLeaving } = drawn;
    if (this.drag || isLeaving || row.k === 'toggle' || this.strikes.ids.has(row.id)) return drawn;
    leave(drawn.motion, 'leave', this.reduceMotion);
    return { ...drawn, isLeaving: true };
  }

  /** Takes every row to the place that the newest model gives it. */
  private lay(scene: Scene, struck: ReadonlySet<string> = NO_ROWS): void {
    if (!this.model) return;
    const { reduceMotion } = this;
    const { travel, entrance, exit } = this.isActive ? scene : AT_ONCE;
    const ids = this.model.rows.map(({ id }) => id);
    const order = this.dropped ? heldOrder(this.dropped.order, ids) : ids;
    const before = new Map(this.stage.rows.map((drawn) => [drawn.row.id, drawn]));
    const height = order.length * ROW_HEIGHT;
    const scrolled = scene.scrollsAlong && this.isActive ? this.scrollAlong(height) : 0;
    const shown = this.stage.rows.filter(({ isLeaving }) => !isLeaving).map(({ row }) => row.id);
    const goingHome = passingIds(struck, shown, order);
    const tops = new Map<string, number>();

    const rows = order.map((id, slot): DrawnRow => {
      const row = this.known.get(id) as RowFragment;
      const known = before.get(id);
      before.delete(id);
      const drawn = { row, completed: this.isCompleted(row), slot, isLeaving: false };
      if (!known || known.isLeaving) {
        const motion = known?.motion ?? motionAt(slot);
        if (known && travel !== 'still' && motion.shown.get() > 0) {
          comeBack(motion, slot, travel, reduceMotion);
          return { ...drawn, from: known.slot, motion };
        }
        const comesIn = this.isActive && this.model?.enter === id ? 'rise' : entrance;
        enterAt(motion, slot, comesIn, reduceMotion);
        return { ...drawn, from: slot, motion };
      }
      const { motion } = known;
      if (known.slot !== slot) tops.set(id, known.slot * ROW_HEIGHT);
      if (travel === 'still') standAt(motion, slot);
      else if (goingHome.has(id)) moveUnseen(motion, slot, reduceMotion);
      else if (known.slot !== slot || scrolled) {
        // Animates the row only if it is rendered at its old or its new slot. If it was still moving, `known` holds two
        // old slots: where the row came from and where it was going.
        const isDrawn = isInWindow(known, this.drawnRange) || isInWindow({ slot, from: slot }, this.drawnRange);
        travelTo(motion, slot, isDrawn && !reduceMotion ? travel : 'still');
      }
      return { ...drawn, from: travel === 'still' ? slot : known.slot, motion };
    });

    const leaving = exit ? [...before.values()] : [];
    for (const { row, slot, isLeaving } of leaving) if (!isLeaving) tops.set(row.id, slot * ROW_HEIGHT);
    // Remembers the old places, for touches that were aimed at them. This is not needed after scroll anchoring, since
    // the rows have not moved on the screen.
    if (tops.size && travel !== 'still' && !scrolled) this.stood.remember(tops);
    for (const drawn of leaving) if (!drawn.isLeaving) leave(drawn.motion, exit as Exit, reduceMotion);
    this.setHeight(height, travel === 'close' && !reduceMotion);
    this.show({
      rows: [...rows, ...leaving.map((drawn) => ({ ...drawn, isLeaving: true }))],
      ruledId: this.model.rows[this.model.rule ?? -1]?.id ?? null,
    });

    clearTimeout(this.sweepTimer);
    if (leaving.length) this.sweepTimer = setTimeout(this.sweep, FOLD_GAP_MS);
  }

  /** Scroll anchoring: rows in view stay in place on the screen while others come or go above them. */
  private scrollAlong(height: number): number {
    // Grows the list before it scrolls: near its end, the page could otherwise not scroll far enough.
    if (height > this.height.get()) this.height.set(height);
    const { rows } = this.stage;
    const standing = rows.filter(({ isLeaving }) => !isLeaving).map(({ row }) => row);
    const distance = this.keepInView(standing, this.model?.rows ?? []);
    if (distance) for (const { motion } of rows) motion.y.set(motion.y.get() + distance);
    return distance;
  }

  /** Removes the rows that have animated out. */
  private sweep = () => this.show({ rows: this.stage.rows.filter(({ isLeaving }) => !isLeaving) });

  /**
   * `closes` animates the change: if the list shrinks, its height does so gradually. If it grows, the content below it
   * slides to its new place.
   */
  private setHeight(height: number, closes: boolean): void {
    const growth = height - this.height.get();
    if (closes && growth > 0) {
      this.below.set(this.below.get() - growth);
      this.below.set(withTiming(0, COLLAPSE_TIMING));
    }
    this.height.set(closes && growth < 0 ? withTiming(height, COLLAPSE_TIMING) : height);
  }

  private show(change: Partial<Stage>): void {
    this.stage = { ...this.stage, liftedId: this.drag?.id ?? this.landingId, ...change };
    for (const listener of this.listeners) listener();
  }

  /**
   * Hit testing: if rows have just moved, finds the row that was at `y` before, as the finger was aimed at that one.
   * Null when that row has left.
   */
  rowAt(y: number): TouchedRow | null {
    const isHit = (top: number) => top <= y && y < top + ROW_HEIGHT;
    const moved = this.stood.at(y);
    const drawn = this.stage.rows.find(
      ({ row, isLeaving, motion }) => !isLeaving && (moved ? row.id === moved.id : isHit(motion.y.get())),
    );
    return drawn ? { drawn, top: moved?.top ?? drawn.motion.y.get(), hasMoved: !!moved } : null;
  }

  find(id: string): DrawnRow | undefined {
    return this.stage.rows.find(({ row }) => row.id === id);
  }

  /**
   * Optimistic update: the task shows as completed or reopened at once, before the page has answered. All rows keep
   * their places until the strike-through is drawn.
   */
  ask(row: RowFragment, completed: boolean): number {
    const seq = ++this.lastSeq;
    // A read-only row keeps its state. The page answers the event with a notice.
    if (row.ro) return seq;

    this.asked.set(row.id, { completed, seq });
    this.strikes.add(row.id);
    this.refresh();
    return seq;
  }

  /** Begins to drag a row. Returns null when the row cannot be dragged now. */
  lift(id: string): DrawnRow | null {
    const rows = this.stage.rows.filter(({ isLeaving }) => !isLeaving);
    const from = rows.findIndex(({ row }) => row.id === id);
    const drawn = rows[from];
    // A completed row that is about to fold is no longer in the model, and cannot be dragged.
    if (!drawn || !this.known.has(id)) return null;

    const zoned = rows.map(({ row, completed }) => ({ k: row.k, p: row.p, c: completed ? (1 as const) : undefined }));
    this.drag = { id, slot: from, range: dropRange(zoned, from) };
    lift(drawn.motion, true);
    this.show({});
    return drawn;
  }

  /** Moves the dragged row to `y`. Returns whether it is now over another slot. */
  dragTo(y: number): boolean {
    const { drag } = this;
    if (!drag) return false;
    this.find(drag.id)?.motion.y.set(y);

    const slot = slotNear(y, ROW_HEIGHT, drag.range);
    if (slot === drag.slot) return false;
    const standing = this.stage.rows.filter(({ isLeaving }) => !isLeaving);
    const rows = moved(standing, drag.slot, slot).map((drawn, index) => {
      if (drawn.slot === index) return drawn;
      if (drawn.row.id !== drag.id) travelTo(drawn.motion, index, 'drag');
      return { ...drawn, slot: index, from: drawn.slot };
    });
    drag.slot = slot;
    this.show({ rows });
    return true;
  }

  private land({ row, motion, slot }: DrawnRow): void {
    lift(motion, false);
    travelTo(motion, slot, 'drag');
    this.landingId = row.id;
    clearTimeout(this.landingTimer);
    this.landingTimer = setTimeout(() => {
      this.landingId = null;
      this.show({});
    }, DRAG_LIFT_MS);
  }

  /** Drops the row into the slot that it is over. Returns the event for the page. */
  drop(): { order: string[]; movedId: string; seq: number } | null {
    const { drag } = this;
    const drawn = drag && this.find(drag.id);
    if (!drag || !drawn) return null;

    this.drag = null;
    const rows = this.stage.rows.filter(({ isLeaving }) => !isLeaving).map(({ row }) => row);
    const seq = ++this.lastSeq;
    this.dropped = { order: rows.map(({ id }) => id), seq };
    const order = rows.filter(({ k }) => k !== 'toggle').map(({ id }) => id);
    this.land(drawn);
    this.show({});
    return { order, movedId: drag.id, seq };
  }

  /** Cancels a drag, without an event for the page. */
  abandonDrag(): void {
    const drawn = this.drag && this.find(this.drag.id);
    this.drag = null;
    if (!drawn) return;
    this.land(drawn);
    this.lay(SETTLING);
  }

  /** Stops all timers. */
  close(): void {
    this.strikes.end();
    this.stood.forget();
    clearTimeout(this.sweepTimer);
    clearTimeout(this.landingTimer);
    this.landingId = null;
  }
}
