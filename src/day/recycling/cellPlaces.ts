import { makeMutable, type SharedValue } from 'react-native-reanimated';
import { rowKind } from '../../daylist/dayListModel';
import type { DayRow } from '../../daylist/dayRow';
import { heldOrder } from '../../daylist/heldOrder';
import type { LiveStyle } from '../../daylist/LiveView';
import type { DragStage } from '../../daylist/rowDrag';
import { dropRange, moved, slotNear } from '../../daylist/rowDragGeometry';
import { DRAG_LIFT_MS } from '../../daylist/rowMetrics';
import {
  comeBack,
  type Entrance,
  type Exit,
  enterAt,
  type ListEnd,
  leave,
  lift,
  motionAt,
  type RowMotion,
  standAt,
  type Travel,
  travelTo,
} from '../../daylist/rowMotion';
import { StoodPlaces } from '../../daylist/stoodPlaces';
import { ROW_HEIGHT } from '../../ui/uiConstants';

/** The slot of a row that is gone from one place and not yet in another. */
const NOWHERE = -1;

/** What a cell shows of a row. It may come to show another one. */
export interface RowView {
  id: string | null;
  draggable: boolean;
  isLeaving: boolean;
  /** The slot where the row stands, or is going. */
  slot: number;
  motion: RowMotion;
  cellTop: SharedValue<number>;
}

export function createRowView(): RowView {
  const cellTop = makeMutable(0);
  return { id: null, draggable: false, isLeaving: false, slot: 0, motion: motionAt(0), cellTop };
}

/** At rest it says nothing of a transform: that would make the row a layer of its own. */
export function rowViewStyle({ motion: { y, shown, scale }, cellTop }: RowView): LiveStyle {
  return {
    follows: [y, shown, scale, cellTop],
    now() {
      const [off, size] = [y.get() - cellTop.get(), scale.get()];
      const transform = off || size !== 1 ? [{ translateY: off }, { scale: size }] : [];
      return { opacity: Math.max(0, shown.get()), transform };
    },
  };
}

export interface RowDrop {
  /** The ids of all rows, from top to bottom. */
  order: readonly string[];
  movedId: string;
}

/**
 * Where the rows of a page stand while one of them is dragged or deleted. They are drawn in their cells, but stand by the
 * page and not by these: whatever the page draws meanwhile, a row on its way goes on from where it is.
 */
export class CellPlaces implements DragStage<RowDrop>, ListEnd {
  readonly height: SharedValue<number> = makeMutable(0);
  readonly below: SharedValue<number> = makeMutable(0);
  /** The row under the dragging finger, also while it lands. */
  liftedId: string | null = null;
  private views = new Map<string, RowView>();
  /** As the user has put the rows, until the page has drawn them so. */
  private order: readonly string[] | null = null;
  private drag: { id: string; slot: number; range: { first: number; last: number } } | null = null;
  private landingTimer: ReturnType<typeof setTimeout> | undefined;
  private stood = new StoodPlaces();
  /** How rows get to where they are drawn next. */
  travel: Travel = 'still';
  private listeners = new Set<() => void>();

  /** `drawn` are the rows in their cells. */
  constructor(
    private readonly drawn: () => readonly DayRow[],
    private readonly reducesMotion: () => boolean,
  ) {}

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  private showLifted(id: string | null): void {
    clearTimeout(this.landingTimer);
    this.liftedId = id;
    for (const listener of this.listeners) listener();
  }

  /** A finger holds a row: the page draws no other rows until that is dropped. */
  isHeld = (): boolean => !!this.drag;

  /** Rows are away from their cells, or about to be drawn in others. */
  isMoving = (): boolean =>
    !!this.order || [...this.views.values()].some(({ motion, cellTop }) => motion.y.get() !== cellTop.get());

  /** The row that a finger means by a point of the list: the one that stood there when it set out, which may have left. */
  rowAt(y: number): { id: string; top: number; hasMoved: boolean } | null {
    const moved = this.stood.at(y);
    const isHit = (top: number) => top <= y && y < top + ROW_HEIGHT;
    for (const [id, { isLeaving, motion }] of this.views)
      if (!isLeaving && (moved ? moved.id === id : isHit(motion.y.get())))
        return { id, top: moved?.top ?? motion.y.get(), hasMoved: !!moved };
    return null;
  }

  /** To be called before rows go where this order has them. */
  rememberPlaces(order: readonly string[]): void {
    const moving = [...this.views].filter(([id, { slot, isLeaving }]) => !isLeaving && order[slot] !== id);
    if (moving.length) this.stood.remember(new Map(moving.map(([id, { slot }]) => [id, slot * ROW_HEIGHT])));
  }

  /** The page has been scrolled along with rows that come or go: those in view seem to stand. */
  scrolledBy(distance: number): void {
    if (!distance) return;
    this.stood.forget();
    for (const { motion, slot } of this.views.values()) {
      motion.y.set(motion.y.get() + distance);
      travelTo(motion, slot, 'settle');
    }
  }

  motionOf = (id: string): RowMotion | undefined => this.views.get(id)?.motion;

  /** Called before the row is seen in the slot. */
  put(view: RowView, id: string, slot: number): void {
    const isKnown = view.id === id;
    const travel = this.isMoving() ? 'settle' : this.travel;
    const arranged = this.order ? this.standing().indexOf(id) : slot;
    const goal = arranged < 0 ? slot : arranged;
    view.cellTop.set(slot * ROW_HEIGHT);
    if (isKnown && view.slot === NOWHERE) return;
    if (isKnown) {
      this.send(view, goal, travel);
      return;
    }
    this.remove(view);
    Object.assign(view, { id, slot: goal, isLeaving: false });
    standAt(view.motion, goal);
    this.views.set(id, view);
  }

  remove(view: RowView): void {
    if (view.id !== null && this.views.get(view.id) === view) this.views.delete(view.id);
    view.id = null;
  }

  private send(view: RowView, slot: number, travel: Travel): void {
    if (view.slot === slot) return;
    view.slot = slot;
    if (view.id !== this.drag?.id) travelTo(view.motion, slot, travel);
  }

  private arrange(order: readonly string[], travel: Travel): void {
    this.order = order;
    order.forEach((id, slot) => {
      const view = this.views.get(id);
      if (view && !view.isLeaving) this.send(view, slot, travel);
    });
  }

  /** Without those that are on their way out. */
  private standing(): string[] {
    const ids = this.drawn().map(({ id }) => id);
    return heldOrder(
      this.order ?? ids,
      ids.filter((id) => !this.views.get(id)?.isLeaving),
    );
  }

  canLift(id: string): boolean {
    const view = this.views.get(id);
    return !!view?.draggable && !view.isLeaving;
  }

  lift(id: string): RowView | null {
    const view = this.views.get(id);
    if (!view || !this.canLift(id)) return null;
    const order = this.standing();
    const rows = new Map(this.drawn().map((row) => [row.id, row]));
    const zoned = order
      .map((rowId) => rows.get(rowId) as DayRow)
      .map((row) => ({
        k: rowKind(row),
        p: row.pinned ? (1 as const) : undefined,
        c: row.completed ? (1 as const) : undefined,
      }));
    const slot = order.indexOf(id);
    this.drag = { id, slot, range: dropRange(zoned, slot) };
    this.arrange(order, 'drag');
    lift(view.motion, true);
    this.showLifted(id);
    return view;
  }

  dragTo(y: number): boolean {
    const { drag, order } = this;
    if (!drag || !order) return false;
    this.views.get(drag.id)?.motion.y.set(y);
    const slot = slotNear(y, ROW_HEIGHT, drag.range);
    if (slot === drag.slot) return false;
    this.arrange(moved(order, drag.slot, slot), 'drag');
    drag.slot = slot;
    return true;
  }

  drop(): RowDrop | null {
    const { drag, order } = this;
    this.land();
    return drag && order && { order, movedId: drag.id };
  }

  abandonDrag(): void {
    this.land();
    this.settle();
  }

  private land(): void {
    const { drag } = this;
    this.drag = null;
    const view = drag && this.views.get(drag.id);
    if (!view) return;
    lift(view.motion, false);
    travelTo(view.motion, view.slot, 'drag');
    this.landingTimer = setTimeout(() => this.showLifted(null), DRAG_LIFT_MS);
  }

  /** The page has drawn what the user did: rows that it has elsewhere go there. */
  settle(): void {
    if (this.drag) return;
    this.order = null;
    for (const [id, view] of this.views) {
      const slot = view.cellTop.get() / ROW_HEIGHT;
      if (view.slot === NOWHERE) this.enter([id], 'fade');
      else this.send(view, slot, 'settle');
    }
  }

  /** Rows that have just been drawn come in. */
  enter(ids: Iterable<string>, entrance: Entrance): void {
    for (const id of ids) {
      const view = this.views.get(id);
      if (!view) continue;
      if (view.slot === NOWHERE) view.slot = view.cellTop.get() / ROW_HEIGHT;
      enterAt(view.motion, view.slot, entrance, this.reducesMotion());
    }
  }

  /** Some rows leave where they stand, and the others close up. One that stays after all comes back. */
  closeUp(standing: readonly string[], leaving: ReadonlyMap<string, Exit>): void {
    this.rememberPlaces(standing);
    this.showAgain([...this.views.keys()].filter((id) => !leaving.has(id)));
    for (const [id, exit] of leaving) this.fadeOut([id], exit);
    this.arrange(standing, 'close');
  }

  /** Those that have left are about to be gone, or to be drawn in other places. */
  endLeave(): void {
    for (const view of this.views.values())
      if (view.isLeaving) Object.assign(view, { isLeaving: false, slot: NOWHERE });
  }

  fadeOut(ids: readonly string[], exit: Exit = 'leave'): void {
    for (const id of ids) {
      const view = this.views.get(id);
      if (!view || view.isLeaving) continue;
      view.isLeaving = true;
      leave(view.motion, exit, this.reducesMotion());
    }
  }

  /** For rows that stay after all. */
  showAgain(ids: readonly string[]): void {
    for (const id of ids) {
      const view = this.views.get(id);
      if (!view?.isLeaving) continue;
      view.isLeaving = false;
      comeBack(view.motion, view.slot, 'settle', this.reducesMotion());
    }
  }
}
