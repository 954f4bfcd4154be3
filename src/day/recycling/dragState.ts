import type { RefObject } from 'react';
import { makeMutable, type SharedValue } from 'react-native-reanimated';
import { SCROLL_NONE, type ZoneSetback } from '../../daylist/rowDragGeometry';
import type { PositionMap, SortableList } from '../../daylist/sortable';
import type { DragRowEntry } from './cellPositions';

/** The row fades. */
export const REMOVAL_FADING = 1;
/** The rows below it close its gap. */
export const REMOVAL_CLOSING = 2;
/** The page has been told to delete it. */
export const REMOVAL_COMMITTING = 3;

/** A row to be drawn on the cover, and the slot to draw it at. */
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
  /** The slot from which it was lifted. */
  anchor: number;
  range: SlotRange;
  /** The finger's place in the window, and the row's in the viewport, when it was lifted. */
  startY: number;
  top: number;
}

/** What waits for the copies of a cover to be drawn: a drop, known by its lift's number, or a removal. */
export type Landing = { id: string; nonce: number; owner: number } | { id: string; nonce: number; removal: true };

interface Removal {
  id: string;
  phase: typeof REMOVAL_FADING | typeof REMOVAL_CLOSING | typeof REMOVAL_COMMITTING;
  /** Of the cover that its close has asked for; 0 without one. */
  nonce: number;
}

const startState = {
  /** The views that the list has mounted. */
  rows: [] as readonly DragRowEntry[],
  /** Views stand where the position map has them, not where the list has drawn them. */
  live: false,
  /** The row under the finger, from the first touch to the drop. */
  grabbedId: null as string | null,
  drag: null as LiftedRow | null,
  moving: false,
  /** Counts the lifts: a drop is told to the page only while no later one has begun. */
  generation: 0,
  fingerDeltaY: 0,
  autoScrollDirection: SCROLL_NONE as number,
  autoScrollDepth: 0,
  zoneSetback: null as ZoneSetback | null,
  /** In the viewport; once it lands, in the viewport as that was at the drop. */
  ghostY: 0,
  /** The scroll offset at the drop; null while the ghost follows the finger. */
  ghostScroll: null as number | null,
  /** 0 at rest, 1 lifted. */
  ghostLift: 0,
  ghostShownId: null as string | null,
  /** The row whose copy has been drawn. */
  ghostReadyId: null as string | null,
  /** The cover that was asked for last and not given up; 0 for none. */
  coverNonce: 0,
  /** The cover whose copies have been drawn. */
  coverReady: 0,
  coverShown: 0,
  coverHidden: null as ReadonlySet<string> | null,
  awaiting: null as Landing | null,
  coverSeq: 0,
  /** Carries the timers of the cover. */
  coverWatch: 0,
  removal: null as Removal | null,
  /** Runs from 0 to 1 while a gap closes. */
  removalClock: 0,
  /** Rows that fade because a sync is about to take them away. */
  leaving: null as ReadonlySet<string> | null,
};

/** What a page knows of its drag and its removal. It is read and written without any drawing. */
export type DragState = { [Field in keyof typeof startState]: SharedValue<(typeof startState)[Field]> };

export function createDragState(): DragState {
  const values = Object.entries(startState).map(([field, value]) => [field, makeMutable<unknown>(value)]);
  return Object.fromEntries(values) as DragState;
}

export interface ListDragInputs {
  sortableList: Pick<SortableList, 'positions' | 'isDragging' | 'syncGeneration' | 'itemHeight'>;
  /** The list that scrolls, which goes to an offset at once. */
  listRef: RefObject<{ scrollTo(offset: number): void } | null>;
  scrollOffsetY: SharedValue<number>;
  /** The heights of the viewport and of all that scrolls in it. */
  containerHeight: SharedValue<number>;
  contentHeight: SharedValue<number>;
  itemCountSV: SharedValue<number>;
  /** Where a row may be dragged to. It is asked when the row is lifted, with the slots as they are then. */
  slotRangeOf(row: DragRowEntry, positions: PositionMap): SlotRange;
  /** Above the first slot. A lifted row is not drawn over as much of the viewport either. */
  headerOffset: number;
  bottomInsetSV: SharedValue<number>;
  /** Rows are on their way for another reason: none can be grabbed, and a deleted one goes at once. */
  heldSV: Pick<SharedValue<boolean>, 'get'>;
  editingIdSV: SharedValue<string | null>;
  /** A copy of the row is to be drawn. */
  onGrab(id: string): void;
  onLift(id: string): void;
  /** The copy is no longer needed. */
  onRelease(id: string): void;
  /** Copies of these rows are to be drawn at their slots. */
  onCover(nonce: number, rows: readonly CoverEntry[]): void;
  onUncover(): void;
  /** The finger has left the row: the order is to be stored, but not to be drawn yet. */
  onDrop(positions: PositionMap): void;
  /** All rows are at their places. The page calls `uncover` once its list has drawn the new order. */
  onReorder(positions: PositionMap): void;
  /** A row is to be deleted. The page calls `uncover` once its list has drawn the rows without it. */
  onRemoved(id: string): void;
}

/** Where the views of the rows register. */
export interface RowRegistry {
  add(entry: DragRowEntry): void;
  remove(key: number): void;
}

/** Told by whatever recognises the touches on the list. */
export interface DragTouches {
  /** `y` is in the viewport. False when the row there cannot be dragged: the touch is for others. */
  onTouchesDown(event: { y: number; touches: number }): boolean;
  /** The finger has been held for `DRAG_HOLD_MS`. */
  onStart(event: { absoluteY: number }): void;
  onUpdate(event: { absoluteY: number }): void;
  /** The touch has ended in whatever way, also one that never became a drag. One that is taken back stores nothing. */
  onFinalize(isTakenBack?: boolean): void;
}
