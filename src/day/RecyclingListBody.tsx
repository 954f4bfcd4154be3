import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ArrivalScrollView, ScrollHoldContext } from '../daylist/ArrivalScrollView';
import { ALL_CLEAR_HEIGHT, isAllClear } from '../daylist/allClear';
import { AskedCompletions } from '../daylist/askedCompletions';
import { useCompletedExit } from '../daylist/completedExit';
import { DayListItem } from '../daylist/DayListItem';
import { DragGhost, type DragGhostHandle } from '../daylist/DragGhost';
import { DropCover, type DropCoverHandle } from '../daylist/DropCover';
import type { DayRow } from '../daylist/dayRow';
import { heldOrder } from '../daylist/heldOrder';
import { isCompletedToggle } from '../daylist/hideCompleted';
import { type LiveStyle, LiveView } from '../daylist/LiveView';
import { usePressFeedback } from '../daylist/pressFeedback';
import { RecyclingList } from '../daylist/RecyclingList';
import { PressTint } from '../daylist/RowFlash';
import { arrivalAt, arrivalScrollShift, syncArrivalAt } from '../daylist/rowArrivals';
import { ROW_SURFACE_MARGIN } from '../daylist/rowHitTest';
import { useAttachmentsInView, useLookInputs, useRowEnv } from '../daylist/rowInputs';
import { makeScrollHold } from '../daylist/scrollHold';
import { useSortableList } from '../daylist/sortable';
import { makeSortableCellRenderer } from '../daylist/sortableCellRenderer';
import { useEditedRows } from '../daylist/useDayListModel';
import type { ListDrag } from '../daylist/useListDrag';
import { useRowSetting } from '../daylist/useRowSetting';
import type { PageProps } from '../home/InfinitePager';
import type { Surface } from '../platform/listSurface';
import refs from '../store/refManager';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../ui/uiConstants';
import { useAddedRowFlash, useHighlightFlash, useRowGlow } from './bodyMotion';
import { useCollapseGlide } from './collapseGlide';
import { type DayListBodyHandle, type DayPageHomeHandle, sameRowOrder } from './dayRows';
import { useListTouches } from './listTouches';
import { PageFrame, usePageScroll } from './PageFrame';
import { useRowDragging } from './rowDragging';
import type { RowRemoval } from './rowRemovals';
import { useDayListPage } from './useDayListPage';

type Page = ReturnType<typeof useDayListPage>;

const recyclingListKeyExtractor = (row: DayRow) => row.id;
const recyclingListGetItemType = (row: DayRow) => row._kind;

const heightOf = (rows: readonly DayRow[]) =>
  rows.length * ROW_HEIGHT + (isAllClear(rows.at(-1)) ? ALL_CLEAR_HEIGHT - ROW_HEIGHT : 0);

/** The line between the zones hangs under the last pinned row, but not above the completed ones. */
function zoneRuleOf({ filteredTasks, pinnedCount, itemCount }: Page): number {
  const isDivided = pinnedCount > 0 && pinnedCount < itemCount && !isCompletedToggle(filteredTasks[pinnedCount]);
  return isDivided ? pinnedCount - 1 : -1;
}

/** Until a dropped row has landed, the list goes on drawing the order in which it was lifted. */
function rowsToDraw(before: readonly DayRow[], rows: DayRow[], isLanding: boolean): DayRow[] {
  if (!isLanding) return rows;
  const byId = new Map(rows.map((row) => [row.id, row]));
  const order = heldOrder(
    before.map(({ id }) => id),
    rows.map(({ id }) => id),
  );
  const held = order.flatMap((id) => byId.get(id) ?? []);
  return held.every((row, index) => row === before[index]) && held.length === before.length
    ? (before as DayRow[])
    : held;
}

interface ArrivalScrollHoldProps {
  rows: readonly DayRow[];
  onRows(rows: readonly DayRow[]): void;
}

/** Tells of other rows before they are seen. */
function ArrivalScrollHold({ rows, onRows }: ArrivalScrollHoldProps) {
  useLayoutEffect(() => onRows(rows), [rows, onRows]);
  return null;
}

interface ArrivalShift {
  rows: readonly DayRow[] | null;
  shift: number;
}

/** Scrolls the page along with rows that come or go above those in view. */
function keepInView(page: Page, record: ArrivalShift, after: readonly DayRow[], isMoving: boolean): number {
  const before = record.rows;
  record.rows = after;
  if (sameRowOrder(before, after)) return 0;
  record.shift = 0;
  const synced = syncArrivalAt();
  if (!before || isMoving || !(arrivalAt()?.slide || synced)) return 0;
  const { latestScrollOffsetRef, preFocusScrollOffsetRef, contentHeight, containerHeight } = page;
  record.shift = arrivalScrollShift({
    ...{ before, after, rowHeight: ROW_HEIGHT, changed: synced?.ids },
    offset: latestScrollOffsetRef.current,
    maxOffset: contentHeight.get() + heightOf(after) - heightOf(before) - containerHeight.get(),
  });
  latestScrollOffsetRef.current += record.shift;
  if (preFocusScrollOffsetRef.current !== null) preFocusScrollOffsetRef.current += record.shift;
  return record.shift;
}

/** The glow stands over its row for as long as the rows stand still. */
function glowStyle({ slotSV, flashSV }: ReturnType<typeof useRowGlow>['values'], isBusy: () => boolean): LiveStyle {
  return {
    follows: [slotSV, flashSV],
    now: () => ({ top: slotSV.get() * ROW_HEIGHT, opacity: slotSV.get() < 0 || isBusy() ? 0 : flashSV.get() }),
  };
}

/** One day page whose rows are views of their own, which read the store for themselves. */
export function RecyclingListBody(props: PageProps) {
  const { isActive } = props;
  const rowsRef = useRef<DayRow[]>([]);
  const removal = useRef<RowRemoval | null>(null);
  const homeRef = useRef<DayPageHomeHandle | null>(null);
  const body = useRef<DayListBodyHandle | null>(null);
  const drag = useRef<ListDrag | null>(null);
  // No completed row folds away while others are dragged or removed.
  const [holdRef] = useState(() => ({
    get current() {
      return removal.current ?? (drag.current?.live.get() || null);
    },
  }));
  const drawn = useRef<DayRow[]>([]);
  const exitInputs = { rowsRef: drawn, rowHeight: ROW_HEIGHT, holdRef, homeRef };
  const [leavingIds, exit, completedCollapsing] = useCompletedExit(exitInputs);
  const page = useDayListPage(props, { body, rowsRef, homeRef, leavingIds, completedCollapsing, lazy: true });
  const { filteredTasks, newRowIds, sortMode, currentlyEditingTaskId, isFocusSessionActive, onAllClearEntered } = page;
  const latest = useRef(page);
  latest.current = page;

  const pageRef = useRef<View>(null);
  const surface = useRef<Surface | null>(null);
  const { scroll, commands } = usePageScroll(page);
  const glide = useCollapseGlide(page, surface);
  const sortableList = useSortableList(filteredTasks, ROW_HEIGHT);
  drawn.current = rowsToDraw(drawn.current, filteredTasks, sortableList.isDragging.get());
  const drawnRows = drawn.current;
  const ghost = useRef<DragGhostHandle>(null);
  const cover = useRef<DropCoverHandle>(null);
  const env = useRowEnv();
  const dragging = useRowDragging({ page, drawn, exit, sortableList, surface, drag, removal, ghost, cover, env });
  const { isBusy, beginRemoval } = dragging;
  const { rowRegistry, ghostStyle, ghostShadowStyle, ghostReadyId, coverStyle, coverReady } = dragging.drag;

  const manualSort = sortMode === 'manual';
  const look = useLookInputs(manualSort);
  const feedback = usePressFeedback();
  const setting = useRowSetting({ ...look, active: isActive }, feedback.togglePressSV, newRowIds.size > 0);
  const rows = useEditedRows(drawnRows);
  const onVisibleRange = useAttachmentsInView(filteredTasks, isActive);
  const [asked] = useState(() => new AskedCompletions());
  const { touches, cancel, liftedId } = useListTouches({
    ...{ page, drawn, exit, sortableList, surface, drag, removal, asked, feedback },
    onTouch: glide.stop,
  });
  useEffect(() => {
    if (isFocusSessionActive) cancel();
  }, [isFocusSessionActive, cancel]);

  const [list] = useState(() => {
    const hold = makeScrollHold();
    const arrival: ArrivalShift = { rows: null, shift: 0 };
    const isMoving = () => isBusy() || exit.visualState().folding.size > 0;
    return {
      hold,
      onRows: (after: readonly DayRow[]) => hold.shiftBy(keepInView(latest.current, arrival, after, isMoving())),
      Cell: makeSortableCellRenderer(
        (index) => drawn.current[index]?.id,
        () => zoneRuleOf(latest.current),
        () => latest.current.theme.colors.separator,
        exit,
        isBusy,
        () => arrival.shift,
      ),
    };
  });

  const { activeFilter, notesViewActive, taskDate, hideActive, itemCount } = page;
  // biome-ignore lint/correctness/useExhaustiveDependencies: Other rows are what it is told of.
  useEffect(() => {
    const folded = exit.rowsChanged();
    if (folded) glide.start(folded * ROW_HEIGHT);
  }, [exit, glide, drawnRows]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: Another view of the day has rows of its own.
  useEffect(() => exit.flush(), [exit, activeFilter, notesViewActive, sortMode, taskDate]);
  useEffect(() => {
    if (!hideActive) exit.flush();
  }, [exit, hideActive]);

  const glow = useRowGlow(page);
  const flashAddedRow = useAddedRowFlash(page, glow, {
    lift({ item }) {
      refs.liftAddedRow?.({ item: { item, env }, setting, pageRef, scrollSV: page.listScrollOffsetY, ...glow.values });
    },
  });
  useHighlightFlash(page, filteredTasks, glow.flash);

  const [handle] = useState(
    (): DayListBodyHandle => ({
      ...commands,
      revealsWithModel: false,
      exit,
      beginRemoval,
      rowsAway: () => isBusy() || exit.visualState().folding.size > 0,
      flashAddedRow,
      flashEditedRow: ({ id }) => glow.flash(id, 1),
    }),
  );
  body.current = handle;

  const renderItem = useMemo(
    () =>
      ({ item, index }: { item: DayRow; index: number }) => (
        <DayListItem
          {...{ item, index, env, setting, manualSort, rowRegistry, asked, onAllClearEntered }}
          isNew={newRowIds.has(item.id)}
          editing={item.id === currentlyEditingTaskId}
        />
      ),
    [env, setting, manualSort, rowRegistry, asked, onAllClearEntered, newRowIds, currentlyEditingTaskId],
  );
  const zoneRuleIndex = zoneRuleOf(page);
  const extraData = useMemo(() => ({ zoneRuleIndex, itemCount }), [zoneRuleIndex, itemCount]);
  const { pressTintColor, flashColor } = look.palette;
  const overlays = useMemo(
    () => (
      <>
        <PressTint tint={feedback.pressTintSV} y={feedback.pressedTopSV} color={pressTintColor} />
        <LiveView live={glowStyle(glow.values, isBusy)} style={[styles.glow, { backgroundColor: flashColor }]} />
      </>
    ),
    [feedback, pressTintColor, glow, isBusy, flashColor],
  );
  const copies = (
    <View style={styles.copies}>
      <DropCover
        ref={cover}
        coverStyle={coverStyle}
        readySV={coverReady}
        headerOffset={FILTERS_HEIGHT}
        setting={setting}
      />
      <DragGhost
        ref={ghost}
        ghostStyle={ghostStyle}
        shadowStyle={ghostShadowStyle}
        readyIdSV={ghostReadyId}
        setting={setting}
      />
    </View>
  );
  return (
    <ScrollHoldContext value={list.hold}>
      <PageFrame page={page} pageRef={pageRef} scroll={scroll} ScrollView={ArrivalScrollView} over={copies}>
        {page.listHeaderComponent}
        <ArrivalScrollHold rows={drawnRows} onRows={list.onRows} />
        <RecyclingList
          surface={surface}
          data={rows}
          height={heightOf(rows)}
          keyExtractor={recyclingListKeyExtractor}
          getItemType={recyclingListGetItemType}
          CellRendererComponent={list.Cell}
          renderItem={renderItem}
          extraData={extraData}
          active={isActive}
          touches={touches}
          heldId={liftedId}
          onVisibleRange={onVisibleRange}
        >
          {overlays}
        </RecyclingList>
        {rows.length === 0 && <View style={styles.empty}>{page.listEmptyComponent}</View>}
      </PageFrame>
    </ScrollHoldContext>
  );
}

const styles = StyleSheet.create({
  empty: { flexGrow: 1 },
  /** Over the rows, under all else that stands over them. */
  copies: { ...StyleSheet.absoluteFill, zIndex: 0, overflow: 'hidden', pointerEvents: 'none' },
  glow: {
    position: 'absolute',
    left: ROW_SURFACE_MARGIN,
    right: ROW_SURFACE_MARGIN,
    height: ROW_HEIGHT,
    borderRadius: ROW_HEIGHT / 2,
    pointerEvents: 'none',
  },
});
