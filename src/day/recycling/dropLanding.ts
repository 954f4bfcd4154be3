import { ReduceMotion, withDelay, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { visibleSlots } from '../../daylist/rowDragGeometry';
import { DRAG_SPRING } from '../../daylist/rowMotion';
import { type DragRowEntry, rowWithId } from './cellPositions';
import {
  type CoverEntry,
  type DragState,
  type Landing,
  type ListDragInputs,
  REMOVAL_CLOSING,
  REMOVAL_COMMITTING,
} from './dragState';
import type { RowFades } from './rowFades';

/** How long a dropped row waits for the cover over the list. Then the page renders the new order without the cover. */
const COVER_WAIT_MS = 600;
/** The cover over the list disappears after this time at the latest, even if the new order is not rendered yet. */
const COVER_MAX_MS = 1500;

/**
 * Animates a dropped row into its slot, then reports the new order to the page. The list needs several frames to render
 * that order. Until then a cover shows copies of the moved rows at their new slots.
 */
export function createDropLanding(state: DragState, inputs: () => ListDragInputs, fades: RowFades) {
  /** Distance, in points, from the slot where the list has rendered a row to the slot that a drag has given it. */
  const offsetOf = ({ id, home }: DragRowEntry) => {
    'worklet';
    const { positions, itemHeight } = inputs().sortableList;
    if (!state.live.get() || state.coverShown.get()) return 0;
    return ((positions.get()[id] ?? home) - home) * itemHeight;
  };

  /**
   * Whether to hide a row's view: a copy is shown instead, or the row was added during the drag and has no slot yet.
   */
  const isHidden = ({ id }: DragRowEntry) => {
    'worklet';
    if (id === state.ghostShownId.get() || state.coverHidden.get()?.has(id)) return true;
    const isPlaced = inputs().sortableList.positions.get()[id] !== undefined;
    return state.live.get() && !isPlaced && state.removal.get()?.id !== id;
  };

  const place = (row: DragRowEntry) => {
    'worklet';
    row.dragY.set(offsetOf(row));
    row.lifted.set(isHidden(row) ? 1 : 0);
  };

  /** Runs `run` after `ms`. There is only one timer: a later call replaces it. */
  const after = (ms: number, run: () => void) => {
    'worklet';
    const timer = { duration: 1, reduceMotion: ReduceMotion.Never };
    const end = withTiming(1, timer, (finished) => {
      if (finished) run();
    });
    state.coverWatch.set(0);
    state.coverWatch.set(withDelay(ms, end, ReduceMotion.Never));
  };

  const takeGhostDown = (id: string) => {
    'worklet';
    state.ghostShownId.set(null);
    scheduleOnRN(inputs().onRelease, id);
  };

  /**
   * Distance of the ghost, the copy under the finger, from the viewport's top. After the drop it moves with the list,
   * which may scroll.
   */
  const ghostTop = () => {
    'worklet';
    const now = inputs().scrollOffsetY.get();
    return state.ghostY.get() + (state.ghostScroll.get() ?? now) - now;
  };

  /** Frees the ghost, the copy under the finger, for the next drag. The row itself slides on into its slot. */
  const handGhostBack = () => {
    'worklet';
    const id = state.ghostShownId.get();
    if (id === null) return;
    const { scrollOffsetY, headerOffset, sortableList } = inputs();
    const row = rowWithId(state.rows.get(), id);
    if (row) {
      const y = ghostTop() + scrollOffsetY.get() - headerOffset;
      row.dragY.set(y - row.home * sortableList.itemHeight);
      row.dragY.set(withSpring(offsetOf(row), DRAG_SPRING));
      row.lifted.set(0);
    }
    state.ghostShownId.set(null);
    state.ghostLift.set(0);
  };

  /**
   * The rows that the cover has to show: the dropped one first, then all moved rows in view. `slot` is null for a
   * removed row, which gets no copy.
   */
  const coverRowsFor = (id: string, slot: number | null): CoverEntry[] => {
    'worklet';
    const { sortableList, headerOffset, scrollOffsetY, containerHeight } = inputs();
    const positions = sortableList.positions.get();
    const view = visibleSlots(scrollOffsetY.get(), sortableList.itemHeight, headerOffset, containerHeight.get());
    const covered: CoverEntry[] = slot === null ? [] : [{ id, slot }];
    for (const row of state.rows.get()) {
      const at = positions[row.id];
      if (row.id === id || at === undefined || at === row.home) continue;
      if (at >= view.first && at <= view.last) covered.push({ id: row.id, slot: at });
    }
    return covered;
  };

  const requestCover = (rows: readonly CoverEntry[]): number => {
    'worklet';
    const nonce = state.coverSeq.get() + 1;
    state.coverSeq.set(nonce);
    state.coverNonce.set(nonce);
    scheduleOnRN(inputs().onCover, nonce, rows);
    return nonce;
  };

  /** Cancels a cover over the list that was requested but is not shown yet. */
  const giveUpCover = () => {
    'worklet';
    if (!state.coverNonce.get() || state.coverShown.get()) return;
    state.coverNonce.set(0);
    scheduleOnRN(inputs().onUncover);
  };

  const uncover = () => {
    'worklet';
    if (!state.coverShown.get()) return;
    state.coverWatch.set(0);
    state.coverShown.set(0);
    state.coverHidden.set(null);
    state.coverNonce.set(0);
    for (const row of state.rows.get()) place(row);
    fades.endRemoval();
    scheduleOnRN(inputs().onUncover);
  };

  /** Hides the moved rows and resets their offsets, so that the list can render its new order under the copies. */
  const raiseCover = (id: string) => {
    'worklet';
    const positions = inputs().sortableList.positions.get();
    const hidden = new Set([id]);
    for (const row of state.rows.get()) {
      const slot = positions[row.id];
      if (slot !== undefined && slot !== row.home) hidden.add(row.id);
      if (hidden.has(row.id)) row.lifted.set(1);
      row.dragY.set(0);
    }
    state.coverHidden.set(hidden);
    state.coverShown.set(1);
    after(COVER_MAX_MS, uncover);
  };

  const coverUp = (id: string) => {
    'worklet';
    raiseCover(id);
    takeGhostDown(id);
  };

  const land = (id: string) => {
    'worklet';
    const row = rowWithId(state.rows.get(), id);
    row?.dragY.set(offsetOf(row));
    row?.lifted.set(0);
    takeGhostDown(id);
  };

  /** Reports the new order to the page, unless another row was lifted since: its drop then reports both moves. */
  const tryCommit = (owner: number) => {
    'worklet';
    const { positions, isDragging } = inputs().sortableList;
    if (state.generation.get() !== owner || !isDragging.get()) return;
    isDragging.set(false);
    scheduleOnRN(inputs().onReorder, { ...positions.get() });
  };

  const commitRemoval = (id: string) => {
    'worklet';
    // A removal that closes the gap has set `isDragging` itself. Before that phase the flag may belong to a drag, so it
    // is left alone.
    if (state.removal.get()?.phase === REMOVAL_CLOSING) inputs().sortableList.isDragging.set(false);
    state.removal.set({ id, phase: REMOVAL_COMMITTING, nonce: 0 });
    scheduleOnRN(inputs().onRemoved, id);
  };

  const finish = (landing: Landing, isCovered: boolean) => {
    'worklet';
    const { id } = landing;
    if ('removal' in landing) {
      if (isCovered) raiseCover(id);
      commitRemoval(id);
      return;
    }
    if (state.ghostShownId.get() === id) (isCovered ? coverUp : land)(id);
    tryCommit(landing.owner);
  };

  /**
   * Call when the animation of a drop or removal has ended. Reports the change to the page at once or, if a cover was
   * requested, when the cover is drawn.
   */
  const settle = (landing: Landing) => {
    'worklet';
    const { nonce } = landing;
    if (!nonce || state.coverReady.get() === nonce) {
      finish(landing, !!nonce);
      return;
    }
    state.awaiting.set(landing);
    after(COVER_WAIT_MS, () => {
      'worklet';
      if (state.awaiting.get()?.nonce !== nonce) return;
      state.awaiting.set(null);
      giveUpCover();
      finish(landing, false);
    });
  };

  /** Ends the cover and shows the real rows at once, even if their copies are not drawn yet. */
  const endCover = () => {
    'worklet';
    const landing = state.awaiting.get();
    if (landing) {
      state.awaiting.set(null);
      giveUpCover();
      finish(landing, false);
    }
    uncover();
  };

  const isStill = () => {
    'worklet';
    const ghostId = state.ghostShownId.get();
    return state.rows.get().every((row) => row.id === ghostId || row.dragY.get() === offsetOf(row));
  };

  return {
    offsetOf,
    place,
    ghostTop,
    handGhostBack,
    takeGhostDown,
    coverRowsFor,
    requestCover,
    giveUpCover,
    uncover,
    tryCommit,
    commitRemoval,
    settle,
    endCover,

    /**
     * Call when the dropped row has reached its slot. Waits for the rows that still make room for it: if the page
     * rendered now, they would jump.
     */
    landed(id: string, owner: number, nonce: number) {
      'worklet';
      const end = () => {
        if (state.generation.get() !== owner) return;
        if (!isStill()) requestAnimationFrame(end);
        // If a later touch already uses the ghost, the copy under the finger, the drop is committed without a cover.
        else if (state.ghostShownId.get() === id) settle({ id, owner, nonce });
        else tryCommit(owner);
      };
      end();
    },

    onCoverReady() {
      'worklet';
      const landing = state.awaiting.get();
      if (!landing || landing.nonce !== state.coverReady.get()) return;
      state.awaiting.set(null);
      finish(landing, true);
    },
  };
}

export type DropLanding = ReturnType<typeof createDropLanding>;
