import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useDerivedValue } from 'react-native-reanimated';
import { isAllClear } from '../../daylist/allClear';
import { rowKind } from '../../daylist/dayListModel';
import type { DayRow } from '../../daylist/dayRow';
import { leavingRowsOnScreen, setSyncLeave } from '../../daylist/rowArrivals';
import { dropRange } from '../../daylist/rowDragGeometry';
import type { RowEnv } from '../../daylist/rowFragments';
import { type PositionMap, positionsToOrder, type SortableList } from '../../daylist/sortable';
import type { ShownRow } from '../../daylist/useRowFragment';
import { unseenRowTouched } from '../../notifications/unseenVisits';
import type { Surface } from '../../platform/listSurface';
import { answerTouch, drawLater } from '../../ui/drawingTurns';
import { currentlyEditingTaskIdSV } from '../../ui/sessionMotion';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../../ui/uiConstants';
import { storeDrop } from '../bodyMotion';
import { sameRowOrder } from '../dayRows';
import type { useDayListPage } from '../useDayListPage';
import type { AimedRows } from './aimedRows';
import type { DragRowEntry } from './cellPositions';
import { rowsInSlotOrder } from './cellTouches';
import type { ExitController } from './completedExit';
import type { DragGhostHandle } from './DragGhost';
import type { DropCoverHandle } from './DropCover';
import type { CoverEntry } from './dragState';
import { type ListDrag, useListDrag } from './useListDrag';
import { type RowRemoval, usePageRemoval } from './usePageRemoval';

interface DraggingInputs {
  page: ReturnType<typeof useDayListPage>;
  /** The rows as the list draws them. While a row is dragged, they keep the order from before the drag. */
  drawn: RefObject<readonly DayRow[]>;
  exit: ExitController;
  aimed: AimedRows;
  sortableList: SortableList;
  surface: RefObject<Surface | null>;
  /** Set by this hook. Other code reads it, for example to wait until no row is being dragged. */
  drag: RefObject<ListDrag | null>;
  removal: RefObject<RowRemoval | null>;
  /** While a row is dragged, draws its copy under the finger. */
  ghost: RefObject<DragGhostHandle | null>;
  /** Draws copies of moved rows until the list has drawn them at their new places. */
  cover: RefObject<DropCoverHandle | null>;
  /** What the copies of rows need to format their texts, such as the language and today's date. */
  env: RowEnv;
}

/**
 * The slots where a row may be dropped: from the first to the last row of its kind (pinned, open or completed), even if
 * completed rows still stand between open ones.
 */
function slotRange(rows: readonly DayRow[], { id, home }: DragRowEntry, positions: PositionMap) {
  const placed = rowsInSlotOrder(
    rows.filter((row) => !isAllClear(row)),
    positions,
  );
  const from = placed.findIndex((row) => row.id === id);
  if (from < 0) return { first: home, last: home };
  const zoned = placed.map((row) => ({
    k: rowKind(row),
    p: row.pinned ? (1 as const) : undefined,
    c: row.completed ? (1 as const) : undefined,
  }));
  return dropRange(zoned, from);
}

/**
 * Connects drags and removals of rows with the page. A drop or delete is stored first. Then the list re-renders, hidden
 * by a cover that shows copies of the rows.
 */
export function usePageDrag(inputs: DraggingInputs) {
  const { page, drawn, exit, sortableList, surface, removal, ghost, cover } = inputs;
  const { currentlyEditingTaskId, commitRowDelete } = page;
  const { isActive } = page.page;
  const [commitGeneration, setCommitGeneration] = useState(0);
  const itemCountSV = useDerivedValue(() => page.itemCount, [page.itemCount]);

  const shownRow = (id: string): ShownRow | undefined => {
    const item = drawn.current.find((row) => row.id === id);
    return item && { item, env: inputs.env, nw: page.newRowIds.has(id) };
  };
  /** Re-renders the list in a later frame, once the page has rendered the change that a drop or delete has stored. */
  const drawSoon = () => drawLater('list', () => setCommitGeneration((generation) => generation + 1));
  const removals = usePageRemoval({
    ...{ removal, drag: inputs.drag, currentlyEditingTaskId, commitRowDelete },
    beforeClose: () => inputs.aimed.beforeFold(exit.visualState()),
  });
  const [listRef] = useState(() => ({
    current: { scrollTo: (offset: number) => surface.current?.scrollTo(offset, false) },
  }));
  const [heldSV] = useState(() => ({ get: () => exit.isMoving() }));

  const drag = useListDrag({
    sortableList,
    listRef,
    scrollOffsetY: page.listScrollOffsetY,
    containerHeight: page.containerHeight,
    contentHeight: page.contentHeight,
    itemCountSV,
    slotRangeOf: (row, positions) => slotRange(drawn.current, row, positions),
    headerOffset: FILTERS_HEIGHT,
    bottomInsetSV: page.bottomChromeSV,
    heldSV,
    editingIdSV: currentlyEditingTaskIdSV,
    onGrab(id) {
      const row = shownRow(id);
      if (row) ghost.current?.prepare(row);
    },
    onLift: unseenRowTouched,
    onRelease: (id) => ghost.current?.clear(id),
    onCover(nonce, entries: readonly CoverEntry[]) {
      const rows = entries.flatMap(({ id, slot }) => {
        const row = shownRow(id);
        return row ? [{ row, slot }] : [];
      });
      cover.current?.prepare(nonce, rows);
    },
    onUncover: () => cover.current?.clear(),
    onDrop: (positions) => answerTouch(() => storeDrop(page, positionsToOrder(positions))),
    onReorder: drawSoon,
    onRemoved(id) {
      if (removal.current?.id === id) answerTouch(removals.commit);
      drawSoon();
    },
  });
  useLayoutEffect(() => {
    inputs.drag.current = drag;
  });

  const drawnRows = drawn.current;
  const last = useRef<readonly DayRow[] | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: What was stored is drawn by now, also when it changed nothing.
  useLayoutEffect(() => {
    if (!sameRowOrder(last.current, drawnRows)) drag.endLanding();
    last.current = drawnRows;
    sortableList.syncPositions(drawnRows);
    // Called here so that the rows are in place before they are painted. The reaction to `syncGeneration`, which calls
    // this as well, runs a frame too late for that.
    drag.onSynced();
  }, [sortableList, drag, drawnRows, commitGeneration]);
  // Forgets the rows when the page's `Activity` is hidden. When the page returns they count as changed, which ends any
  // unfinished drop.
  useLayoutEffect(
    () => () => {
      last.current = null;
    },
    [],
  );
  useLayoutEffect(() => {
    if (!commitGeneration) return;
    if (removal.current?.committed) removal.current = null;
    drag.uncover();
  }, [commitGeneration, drag, removal]);

  const [isBusy] = useState(() => () => !!removal.current || !!inputs.drag.current?.live.get());
  useEffect(() => {
    if (!isActive) return;
    return setSyncLeave({
      fade(removed) {
        if (isBusy() || heldSV.get()) return null;
        const ids = leavingRowsOnScreen({
          ...{ rows: drawn.current, removed, rowHeight: ROW_HEIGHT, headerOffset: FILTERS_HEIGHT },
          ...{ offset: page.latestScrollOffsetRef.current, viewport: page.containerHeight.get() },
        });
        return ids.length ? { ids, ms: drag.fadeOutLeaving(ids) } : null;
      },
      unfade: drag.settleLeaving,
    });
  }, [isActive, drag, isBusy, heldSV, drawn, page.latestScrollOffsetRef, page.containerHeight]);

  return { drag, isBusy, beginRemoval: removals.begin };
}
