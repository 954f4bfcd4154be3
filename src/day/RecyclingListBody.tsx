import { useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { zoneRuleIndexFor } from '../daylist/dayListModel';
import type { DayRow } from '../daylist/dayRow';
import { usePressFeedback } from '../daylist/pressFeedback';
import { useAttachmentsInView, useLookInputs, useRowEnv } from '../daylist/rowInputs';
import { makeScrollHold } from '../daylist/scrollHold';
import { useEditedRows } from '../daylist/useDayListModel';
import { useRowSetting } from '../daylist/useRowSetting';
import type { PageProps } from '../home/InfinitePager';
import type { Surface } from '../platform/listSurface';
import refs from '../store/refManager';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { ArrivalScrollHold, type ArrivalShift, heightOf, keepInView } from './ArrivalScrollHold';
import { useAddedRowFlash, useHighlightFlash, useRowGlow } from './bodyMotion';
import type { DayListBodyHandle, DayPageHomeHandle } from './dayRows';
import { PageFrame, usePageScroll } from './PageFrame';
import { ArrivalScrollView, ScrollHoldContext } from './recycling/ArrivalScrollView';
import { createAimedRows } from './recycling/aimedRows';
import { AskedCompletions } from './recycling/askedCompletions';
import { CellPlaces } from './recycling/cellPlaces';
import { useCollapseGlide } from './recycling/collapseGlide';
import { useCompletedExit } from './recycling/completedExit';
import { DayListItem } from './recycling/DayListItem';
import { useListTouches } from './recycling/listTouches';
import { RecyclingList } from './recycling/RecyclingList';
import { RowOverlays } from './recycling/RowOverlays';
import { useRowMoves } from './recycling/rowMoves';
import type { RowRemoval } from './recycling/rowRemovals';
import { makeSortableCellRenderer } from './recycling/SortableCell';
import { useDayListPage } from './useDayListPage';

const recyclingListKeyExtractor = (row: DayRow) => row.id;
const recyclingListGetItemType = (row: DayRow) => row._kind;

/** While the user holds a row no other one comes or goes: those that are drawn only show what has changed of them. */
function rowsToDraw(before: readonly DayRow[], rows: DayRow[], isHeld: boolean): DayRow[] {
  if (!isHeld) return rows;
  const byId = new Map(rows.map((row) => [row.id, row]));
  const held = before.map((row) => byId.get(row.id) ?? row);
  return held.every((row, index) => row === before[index]) ? (before as DayRow[]) : held;
}

/** One day page whose rows are views of their own, which read the store for themselves. */
export function RecyclingListBody(props: PageProps) {
  const { isActive } = props;
  const rowsRef = useRef<DayRow[]>([]);
  const removal = useRef<RowRemoval | null>(null);
  const homeRef = useRef<DayPageHomeHandle | null>(null);
  const body = useRef<DayListBodyHandle | null>(null);
  const drawn = useRef<DayRow[]>([]);
  const [places] = useState(() => new CellPlaces(() => drawn.current));
  // No completed row folds away while others are dragged or removed.
  const [holdRef] = useState(() => ({
    get current() {
      return removal.current ?? (places.isMoving() || null);
    },
  }));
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
  drawn.current = rowsToDraw(drawn.current, filteredTasks, places.isHeld());
  const drawnRows = drawn.current;
  const env = useRowEnv();
  const { isBusy, drawSoon, beginRemoval } = useRowMoves({ page, drawn, places, exit, removal });

  const manualSort = sortMode === 'manual';
  const look = useLookInputs(manualSort);
  const { palette } = look;
  const feedback = usePressFeedback();
  const setting = useRowSetting({ ...look, active: isActive }, feedback.togglePressSV, newRowIds.size > 0);
  const rows = useEditedRows(drawnRows);
  const onVisibleRange = useAttachmentsInView(filteredTasks, isActive);
  const [asked] = useState(() => new AskedCompletions());
  const touches = useListTouches({
    ...{ page, drawn, exit, places, surface, removal, asked, aimed, feedback, drawSoon },
    onTouch: glide.stop,
  });
  useEffect(() => {
    if (isFocusSessionActive) touches.cancel();
  }, [isFocusSessionActive, touches]);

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
        // Where the page scrolls along, rows stay under the finger.
        if (before && !shift && !isBusy()) aimed.onRows(before, after, exit.visualState());
      },
      Cell: makeSortableCellRenderer(
        (index) => drawn.current[index]?.id,
        exit,
        isBusy,
        () => arrival.shift,
      ),
    };
  });

  const { activeFilter, notesViewActive, taskDate, hideActive } = page;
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
      rowsAway: list.isMoving,
      flashAddedRow,
      flashEditedRow: ({ id }) => glow.flash(id, 1),
    }),
  );
  body.current = handle;

  const ruledId = drawnRows[zoneRuleIndexFor(drawnRows)]?.id;
  const renderItem = useMemo(
    () =>
      ({ item, index }: { item: DayRow; index: number }) => (
        <DayListItem
          {...{ item, index, env, setting, manualSort, places, asked, onAllClearEntered }}
          isNew={newRowIds.has(item.id)}
          isRuled={item.id === ruledId}
          editing={item.id === currentlyEditingTaskId}
        />
      ),
    [env, setting, manualSort, places, asked, onAllClearEntered, newRowIds, ruledId, currentlyEditingTaskId],
  );
  const overlays = useMemo(
    () => <RowOverlays {...{ feedback, glow, isBusy, palette }} />,
    [feedback, glow, isBusy, palette],
  );
  return (
    <ScrollHoldContext value={list.hold}>
      <PageFrame page={page} pageRef={pageRef} scroll={scroll} ScrollView={ArrivalScrollView}>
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
          active={isActive}
          touches={touches}
          heldId={() => places.liftedId}
          onVisibleRange={onVisibleRange}
        >
          {overlays}
        </RecyclingList>
        {rows.length === 0 && <View style={styles.empty}>{page.listEmptyComponent}</View>}
      </PageFrame>
    </ScrollHoldContext>
  );
}

const styles = StyleSheet.create({ empty: { flexGrow: 1 } });
