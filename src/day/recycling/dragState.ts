import type { RefObject } from 'react';
import { makeMutable, type SharedValue } from 'react-native-reanimated';
import { SCROLL_NONE, type ZoneSetback } from '../../daylist/rowDragGeometry';
import type { PositionMap, SortableList } from '../../daylist/sortable';
import type { DragRowEntry } from './cellPositions';

/** The deleted row fades out. */
export const REMOVAL_FADING = 1;
/** The rows below close the gap. */
export const REMOVAL_CLOSING = 2;
/** The page has been told to delete the row. */
export const REMOVAL_COMMITTING = 3;

/** A row to copy onto the cover, which hides the list while it renders a new order, and the slot for the copy. */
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

/** A drop or removal that waits until the copies of its cover are drawn. `owner` is the number of the drop's lift. */
export type Landing = { id: string; nonce: number; owner: number } | { id: string; nonce: number; removal: true };

interface Removal {
  id: string;
  phase: typeof REMOVAL_FADING | typeof REMOVAL_CLOSING | typeof REMOVAL_COMMITTING;
  /** The number of the cover that was requested for closing the gap; 0 without one. */
  nonce: number;
}

const startState = {
  /** The views that the list has mounted. */
  rows: [] as readonly DragRowEntry[],
  /** The views stand where the position map has them, not where the list has last rendered them. */
  live: false,
  /** The row under the finger, from the first touch to the drop. */
  grabbedId: null as string | null,
  drag: null as LiftedRow | null,
  moving: false,
  /** The number of the current lift. A drop is reported to the page only if no later lift has begun. */
  generation: 0,
  fingerDeltaY: 0,
  autoScrollDirection: SCROLL_NONE as number,
  autoScrollDepth: 0,
  zoneSetback: null as ZoneSetback | null,
  /** The top of the ghost, the copy under the finger, in the viewport; while it lands, as scrolled at `ghostScroll`. */
  ghostY: 0,
  /** The scroll offset at the drop; null while the ghost follows the finger. */
  ghostScroll: null as number | null,
  /** 0 at rest, 1 lifted. */
  ghostLift: 0,
  ghostShownId: null as string | null,
  /** The row whose ghost has been drawn. */
  ghostReadyId: null as string | null,
  /** The number of the cover that was requested last; 0 for none, or when the request was given up. */
  coverNonce: 0,
  /** The number of the cover whose copies have been drawn. */
  coverReady: 0,
  coverShown: 0,
  coverHidden: null as ReadonlySet<string> | null,
  awaiting: null as Landing | null,
  coverSeq: 0,
  /** Its animations serve as the timers of the cover. */
  coverWatch: 0,
  removal: null as Removal | null,
  /** Runs from 0 to 1 while a gap closes. */
  removalClock: 0,
  /** Rows that fade because a sync is about to take them away. */
  leaving: null as ReadonlySet<string> | null,
};

/** What a page knows of its drag and its removal. These are animated values, so that changes cause no re-render. */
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
  /** The height above the first slot. A lifted row is never drawn over this part of the viewport. */
  headerOffset: number;
  bottomInsetSV: SharedValue<number>;
  /** True while rows move for another reason: none can be grabbed then, and a deleted one goes without animation. */
  heldSV: Pick<SharedValue<boolean>, 'get'>;
  editingIdSV: SharedValue<string | null>;
  /** Asks for the ghost, a copy of this row, to be drawn. */
  onGrab(id: string): void;
  onLift(id: string): void;
  /** The ghost is no longer needed. */
  onRelease(id: string): void;
  /** Asks for copies of these rows to be drawn at their slots. */
  onCover(nonce: number, rows: readonly CoverEntry[]): void;
  onUncover(): void;
  /** The row was dropped: the page stores the new order, but does not render it yet. */
  onDrop(positions: PositionMap): void;
  /** All rows have reached their places: the page renders the new order, and then calls `uncover`. */
  onReorder(positions: PositionMap): void;
  /** The page deletes this row, renders the others without it, and then calls `uncover`. */
  onRemoved(id: string): void;
}

/** Where the views of the rows register. */
export interface RowRegistry {
  add(entry: DragRowEntry): void;
  remove(key: number): void;
}

/** Drag events, sent by the code that recognises touches on the list. */
export interface DragTouches {
  /** `y` is measured from the viewport's top. False when that row cannot be dragged: others may take the touch. */
  onTouchesDown(event: { y: number; touches: number }): boolean;
  /** The finger has been held for `DRAG_HOLD_MS`. */
  onStart(event: { absoluteY: number }): void;
  onUpdate(event: { absoluteY: number }): void;
  /** Called at the end of every touch, even if it never became a drag. A drag that is taken back stores nothing. */
  onFinalize(isTakenBack?: boolean): void;
}
