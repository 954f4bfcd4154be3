import { useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { zoneRuleIndexFor } from '../daylist/dayListModel';
import type { DayRow } from '../daylist/dayRow';
import { heldOrder } from '../daylist/heldOrder';
import { usePressFeedback } from '../daylist/pressFeedback';
import { PressTint } from '../daylist/RowFlash';
import { useAttachmentsInView, useLookInputs, useRowEnv } from '../daylist/rowInputs';
import { makeScrollHold } from '../daylist/scrollHold';
import { useSortableList } from '../daylist/sortable';
import { useEditedRows } from '../daylist/useDayListModel';
import { useRowSetting } from '../daylist/useRowSetting';
import type { PageProps } from '../home/InfinitePager';
import type { Surface } from '../platform/listSurface';
import refs from '../store/refManager';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { ArrivalScrollHold, type ArrivalShift, heightOf, keepInView } from './ArrivalScrollHold';
import { useAddedRowFlash, useHighlightFlash, useRowGlow } from './bodyMotion';
import { type DayListBodyHandle, type DayPageHomeHandle, sameRowOrder } from './dayRows';
import { PageFrame, usePageScroll } from './PageFrame';
import { ArrivalScrollView, ScrollHoldContext } from './recycling/ArrivalScrollView';
import { createAimedRows } from './recycling/aimedRows';
import { AskedCompletions } from './recycling/askedCompletions';
import { useCollapseGlide } from './recycling/collapseGlide';
import { useCompletedExit } from './recycling/completedExit';
import { DayListItem } from './recycling/DayListItem';
import type { DragGhostHandle } from './recycling/DragGhost';
import type { DropCoverHandle } from './recycling/DropCover';
import { useListTouches } from './recycling/listTouches';
import { RecyclingList } from './recycling/RecyclingList';
import { RowCopies, RowGlow } from './recycling/RowOverlays';
import { makeSortableCellRenderer } from './recycling/SortableCell';
import type { ListDrag } from './recycling/useListDrag';
import { usePageDrag } from './recycling/usePageDrag';
import type { RowRemoval } from './recycling/usePageRemoval';
import { useDayListPage } from './useDayListPage';

const recyclingListKeyExtractor = (row: DayRow) => row.id;
const recyclingListGetItemType = (row: DayRow) => row._kind;

/**
 * While a row is dragged or lands, the list keeps drawing the order from before the drag. If rows come or go meanwhile,
 * the landing ends and the new order is drawn, unless a finger still holds the row.
 */
function rowsToDraw(before: readonly DayRow[], rows: DayRow[], isLanding: boolean, isHeld: boolean): DayRow[] {
  if (!isLanding) return rows;
  const byId = new Map(rows.map((row) => [row.id, row]));
  const order = heldOrder(
    before.map(({ id }) => id),
    rows.map(({ id }) => id),
  );
  const held = order.flatMap((id) => byId.get(id) ?? []);
  if (!sameRowOrder(before, held)) return isHeld ? held : rows;
  return held.every((row, index) => row === before[index]) ? (before as DayRow[]) : held;
}

/** A day page whose rows are components of their own, in cells that are recycled. Each row reads the store itself. */
export function RecyclingListBody(props: PageProps) {
  const { isActive } = props;
  const rowsRef = useRef<DayRow[]>([]);
  const removal = useRef<RowRemoval | null>(null);
  const homeRef = useRef<DayPageHomeHandle | null>(null);
  const body = useRef<DayListBodyHandle | null>(null);
  const drag = useRef<ListDrag | null>(null);
  // While this holds a value, rows are being dragged or removed, and no completed row may fold away.
  const [holdRef] = useState(() => ({
    get current() {
      return removal.current ?? (drag.current?.live.get() || null);
    },
  }));
  const drawn = useRef<DayRow[]>([]);
  const [aimed] = useState(() => createAimedRows(drawn));
  const exitInputs = { rowsRef: drawn, rowHeight: ROW_HEIGHT, holdRef, homeRef, beforeFold: aimed.beforeFold };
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
  drawn.current = rowsToDraw(drawn.current, filteredTasks, sortableList.isDragging.get(), !!drag.current?.moving.get());
  const drawnRows = drawn.current;
  const ghost = useRef<DragGhostHandle>(null);
  const cover = useRef<DropCoverHandle>(null);
  const env = useRowEnv();
  const dragging = usePageDrag({ page, drawn, exit, aimed, sortableList, surface, drag, removal, ghost, cover, env });
  const { isBusy, beginRemoval } = dragging;
  const { rowRegistry } = dragging.drag;

  const manualSort = sortMode === 'manual';
  const look = useLookInputs(manualSort);
  const { palette } = look;
  const feedback = usePressFeedback();
  const setting = useRowSetting({ ...look, active: isActive }, feedback.togglePressSV, newRowIds.size > 0);
  const rows = useEditedRows(drawnRows);
  const onVisibleRange = useAttachmentsInView(filteredTasks, isActive);
  const [asked] = useState(() => new AskedCompletions());
  const { touches, liftedId } = useListTouches({
    ...{ page, drawn, exit, sortableList, surface, drag, removal, asked, aimed, feedback },
    onTouch: glide.stop,
  });
  useEffect(() => {
    if (isFocusSessionActive) touches.cancel();
  }, [isFocusSessionActive, touches]);

  const zoneRule = useRef({ index: -1, color: '' });
  const zoneRuleIndex = zoneRuleIndexFor(filteredTasks);
  zoneRule.current = { index: zoneRuleIndex, color: palette.ruleColor };
  const [list] = useState(() => {
    const hold = makeScrollHold();
    const arrival: ArrivalShift = { rows: null, shift: 0 };
    const isMoving = () => isBusy() || exit.isMoving();
    return {
      hold,
      isMoving,
      onRows(after: readonly DayRow[]) {
        const before = arrival.rows;
        const shift = keepInView(latest.current, arrival, after, isMoving());
        hold.shiftBy(shift);
        // Remembers where the rows were, for touches that were aimed at their old places. After a scroll by `shift`
        // this is not needed: the rows have then stayed in place on the screen.
        if (before && !shift && !isBusy()) aimed.onRows(before, after, exit.visualState());
      },
      Cell: makeSortableCellRenderer(
        (index) => drawn.current[index]?.id,
        () => zoneRule.current.index,
        () => zoneRule.current.color,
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

  const [glowingId, setGlowingId] = useState<string | null>(null);
  const glow = useRowGlow(page, setGlowingId);
  const { flashSV } = glow.values;
  const glowOf = useMemo(
    () =>
      ({ id }: DayRow) =>
        id === glowingId && <RowGlow flashSV={flashSV} isBusy={isBusy} color={palette.flashColor} />,
    [glowingId, flashSV, isBusy, palette],
  );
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
      rowsAway: list.isMoving,
      flashAddedRow,
      flashEditedRow: ({ id }) => glow.flash(id, 1),
    }),
  );
  body.current = handle;

  const renderItem = useMemo(
    () =>
      ({ item, index }: { item: DayRow; index: number }) => (
        <>
          <DayListItem
            {...{ item, index, env, setting, manualSort, rowRegistry, asked, onAllClearEntered }}
            isNew={newRowIds.has(item.id)}
            editing={item.id === currentlyEditingTaskId}
          />
          {glowOf(item)}
        </>
      ),
    [env, setting, manualSort, rowRegistry, asked, onAllClearEntered, newRowIds, currentlyEditingTaskId, glowOf],
  );
  const extraData = useMemo(() => ({ zoneRuleIndex, itemCount }), [zoneRuleIndex, itemCount]);
  const pressTint = useMemo(
    () => <PressTint tint={feedback.pressTintSV} y={feedback.pressedTopSV} color={palette.pressTintColor} />,
    [feedback, palette],
  );
  return (
    <ScrollHoldContext value={list.hold}>
      <PageFrame
        page={page}
        pageRef={pageRef}
        scroll={scroll}
        ScrollView={ArrivalScrollView}
        over={<RowCopies drag={dragging.drag} ghost={ghost} cover={cover} setting={setting} />}
      >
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
          {pressTint}
        </RecyclingList>
        {rows.length === 0 && <View style={styles.empty}>{page.listEmptyComponent}</View>}
      </PageFrame>
    </ScrollHoldContext>
  );
}

const styles = StyleSheet.create({ empty: { flexGrow: 1 } });
