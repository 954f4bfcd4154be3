import type { RefObject } from 'react';
import { makeMutable, type SharedValue } from 'react-native-reanimated';
import { SCROLL_NONE, type ZoneSetback } from '../../daylist/rowDragGeometry';
import type { PositionMap, SortableList } from '../../daylist/sortable';
import type { DragRowEntry } from './cellPositions';

/** First phase of a removal: the deleted row fades out. */
export const REMOVAL_FADING = 1;
/** Second phase: the rows below move up and close the gap. */
export const REMOVAL_CLOSING = 2;
/** Third phase: the page has been told to delete the row. */
export const REMOVAL_COMMITTING = 3;

/**
 * A row that the cover shows as a copy, and its slot. The cover lies over the list while the list renders a new order.
 */
export interface CoverEntry {
  id: string;
  slot: number;
}

export interface SlotRange {
  first: number;
  last: number;
}

interface LiftedRow {
  id: string;
  /** The slot from which the row was lifted. */
  anchor: number;
  range: SlotRange;
  /** At the moment of lifting: the finger's distance from the window's top, and the row's from the viewport's top. */
  startY: number;
  top: number;
}

/** A drop or removal that waits until the cover over the list is drawn. `owner` is the drag's `generation`. */
export type Landing = { id: string; nonce: number; owner: number } | { id: string; nonce: number; removal: true };

interface Removal {
  id: string;
  phase: typeof REMOVAL_FADING | typeof REMOVAL_CLOSING | typeof REMOVAL_COMMITTING;
  /** The `coverNonce` of the cover that hides the list while it renders without the removed row; 0 if it has none. */
  nonce: number;
}

const startState = {
  /** The row views that are mounted. */
  rows: [] as readonly DragRowEntry[],
  /** True while the rows stand where a drag or removal has moved them, not where the list has last rendered them. */
  live: false,
  /** The row under the finger, from the first touch to the drop. */
  grabbedId: null as string | null,
  drag: null as LiftedRow | null,
  moving: false,
  /** Counts the drags. A drop is reported to the page only if no later drag has begun. */
  generation: 0,
  fingerDeltaY: 0,
  autoScrollDirection: SCROLL_NONE as number,
  autoScrollDepth: 0,
  zoneSetback: null as ZoneSetback | null,
  /**
   * Distance of the ghost, the copy under the finger, from the viewport's top. Scrolling of the list after the drop is
   * not included.
   */
  ghostY: 0,
  /** The scroll offset at the drop; null while the ghost follows the finger. */
  ghostScroll: null as number | null,
  /** How far the ghost, the copy under the finger, is raised above the list: 0 not at all, 1 fully. */
  ghostLift: 0,
  ghostShownId: null as string | null,
  /** Id of the row whose ghost, the copy under the finger, has been drawn. */
  ghostReadyId: null as string | null,
  /** The number of the last cover over the list that was requested; 0 for none, or if the request was given up. */
  coverNonce: 0,
  /** The number of the last cover over the list that has been drawn. */
  coverReady: 0,
  coverShown: 0,
  coverHidden: null as ReadonlySet<string> | null,
  awaiting: null as Landing | null,
  coverSeq: 0,
  /** Carries no value of its own: its delayed animations serve as timers for the cover over the list. */
  coverWatch: 0,
  removal: null as Removal | null,
  /** Runs from 0 to 1 while a gap closes. */
  removalClock: 0,
  /** Ids of rows that fade out because a sync is about to remove them. */
  leaving: null as ReadonlySet<string> | null,
};

/** The state of a page's drag and removal, in animated values, so that changes cause no re-render. */
export type DragState = { [Field in keyof typeof startState]: SharedValue<(typeof startState)[Field]> };

export function createDragState(): DragState {
  const values = Object.entries(startState).map(([field, value]) => [field, makeMutable<unknown>(value)]);
  return Object.fromEntries(values) as DragState;
}

export interface ListDragInputs {
  sortableList: Pick<SortableList, 'positions' | 'isDragging' | 'syncGeneration' | 'itemHeight'>;
  /** Scrolls the list, without animation. */
  listRef: RefObject<{ scrollTo(offset: number): void } | null>;
  scrollOffsetY: SharedValue<number>;
  /** The heights of the viewport and of all that scrolls in it. */
  containerHeight: SharedValue<number>;
  contentHeight: SharedValue<number>;
  itemCountSV: SharedValue<number>;
  /** The slots that a row may be dragged to. Called when the row is lifted. */
  slotRangeOf(row: DragRowEntry, positions: PositionMap): SlotRange;
  /** The height of the header above the first row. A dragged row is never drawn over this part of the viewport. */
  headerOffset: number;
  bottomInsetSV: SharedValue<number>;
  /**
   * True while completed rows fold away or move to their sorted places. No row can be dragged then, and a deleted row
   * disappears without animation.
   */
  heldSV: Pick<SharedValue<boolean>, 'get'>;
  editingIdSV: SharedValue<string | null>;
  /** Asks for the ghost, a copy of this row, to be drawn. */
  onGrab(id: string): void;
  onLift(id: string): void;
  /** Called when the ghost, the copy of this row under the finger, is no longer needed. */
  onRelease(id: string): void;
  /** Asks for the cover over the list to be drawn: copies of these rows at their slots. */
  onCover(nonce: number, rows: readonly CoverEntry[]): void;
  onUncover(): void;
  /** The row was dropped: the page stores the new order, but does not render it yet. */
  onDrop(positions: PositionMap): void;
  /** All rows have reached their places: the page renders the new order, and then calls `uncover`. */
  onReorder(positions: PositionMap): void;
  /** The page deletes this row, renders the others without it, and then calls `uncover`. */
  onRemoved(id: string): void;
}

/** Mounted row views add themselves here, so that a drag can move them. */
export interface RowRegistry {
  add(entry: DragRowEntry): void;
  remove(key: number): void;
}

/** Drag events, sent by the code that recognises touches on the list. */
export interface DragTouches {
  /** `y` is measured from the viewport's top. Returns false if the row there cannot be dragged. */
  onTouchesDown(event: { y: number; touches: number }): boolean;
  /** Called once the finger has been held for `DRAG_HOLD_MS`. */
  onStart(event: { absoluteY: number }): void;
  onUpdate(event: { absoluteY: number }): void;
  /** Called at the end of every touch, even without a drag. With `isTakenBack` the row returns to its old place. */
  onFinalize(isTakenBack?: boolean): void;
}
