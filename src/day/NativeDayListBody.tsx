import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSharedValue } from 'react-native-reanimated';
import { AllClearItem } from '../daylist/AllClearItem';
import { isAllClear } from '../daylist/allClear';
import { DayListRows } from '../daylist/DayListRows';
import { type DayRow, findItemRow } from '../daylist/dayRow';
import { COMPLETED_TOGGLE_ID, expandScrollTarget, isCompletedToggle } from '../daylist/hideCompleted';
import { type LiveStyle, LiveView } from '../daylist/LiveView';
import type { DayListRowsHandle, DayListRowsProps } from '../daylist/rowsBridge';
import { findLinks } from '../daylist/textLinks';
import type { PageProps } from '../home/InfinitePager';
import { EMPTY_ROW_IDS, unseenRowTouched } from '../notifications/unseenVisits';
import { getState } from '../store/access';
import refs from '../store/refManager';
import { selectCanReorderRow } from '../store/sharingRights';
import { drawLater, isListDue } from '../ui/drawingTurns';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../ui/uiConstants';
import {
  storeDrop,
  useAddedRowFlash,
  useArrivalShift,
  useFoldsHeldByEdit,
  useGoingHome,
  useHighlightFlash,
  useRowGlow,
  useRowsAway,
} from './bodyMotion';
import type { TapRegion } from './dayPageRecord';
import type { DayListBodyHandle, DayPageHomeHandle } from './dayRows';
import { PageFrame, usePageScroll } from './PageFrame';
import { useDayListPage } from './useDayListPage';

type Page = ReturnType<typeof useDayListPage>;

const isRow = (row: DayRow) => !isAllClear(row);

/** Completed rows that the page hides. The list folds them away in an animation instead of just dropping them. */
function hiddenIdsOf({ hideActive, listFilteredTasks }: Page): ReadonlySet<string> {
  const hidden = hideActive ? listFilteredTasks.filter(({ completed }) => completed) : [];
  return hidden.length ? new Set(hidden.map(({ id }) => id)) : EMPTY_ROW_IDS;
}

/** Identifies the view that the page shows. Changed rows are animated only while this key stays the same. */
function viewKeyOf({ taskDate, activeFilter, separateNotes, notesViewActive, sortMode, hidesCompleted }: Page): string {
  const mode = separateNotes ? (notesViewActive ? 'notes' : 'tasks') : 'mixed';
  return [taskDate, activeFilter, mode, sortMode, hidesCompleted ? 'hide' : 'show'].join('|');
}

function revealTargetOf(page: Page, rows: readonly DayRow[]): number | null {
  if (!page.expandScrollPendingRef.current) return null;
  return expandScrollTarget({
    toggleSlot: rows.findIndex(isCompletedToggle),
    lastSlot: rows.length - 1,
    rowHeight: ROW_HEIGHT,
    headerOffset: FILTERS_HEIGHT,
    offset: page.latestScrollOffsetRef.current,
    viewport: page.containerHeightRef.current,
    bottomInset: page.bottomChromeHeight,
  });
}

/** Handlers for the list's events. They read the row from the store, as the page's own copy may be out of date. */
function rowCallbacks(page: { readonly current: Page }) {
  const rowOf = (id: string) => findItemRow(getState(), id);
  return {
    onRowTap(id: string, region: string, linkIndex: number) {
      if (id === COMPLETED_TOGGLE_ID) page.current.toggleCompletedReveal();
      const row = rowOf(id);
      if (!row) return;
      page.current.answerRowTap(row, region as TapRegion, (tapped) =>
        region === 'link' && tapped._kind === 'task' ? (findLinks(tapped.text)?.[linkIndex] ?? null) : null,
      );
    },

    onRowLongPress(id: string) {
      const row = rowOf(id);
      if (row) page.current.answerRowLongPress(row);
    },

    onToggleComplete(id: string, completed: boolean) {
      const row = rowOf(id);
      if (row?._kind !== 'task' || getState().nonPersistent.currentlyEditingTaskId === id) return;
      unseenRowTouched(id);
      if (!!row.completed !== completed) page.current.onToggleComplete(row);
    },

    onDragStart: unseenRowTouched,

    onReorder(order: readonly string[], movedId: string) {
      const moved = rowOf(movedId);
      if (moved && selectCanReorderRow(getState(), moved)) storeDrop(page.current, order);
    },
  };
}

/** The page's rows. After a touch they re-render a frame later than the page, so that no frame has to draw both. */
function PageRows(given: DayListRowsProps) {
  'use no memo';
  const [, draw] = useState(0);
  const shown = useRef(given);
  const isDue = isListDue();
  if (!isDue) shown.current = given;
  useLayoutEffect(() => {
    if (isDue) drawLater('list', () => draw((count) => count + 1));
  });
  return <DayListRows {...shown.current} />;
}

/**
 * A day page whose rows are all drawn by one view, as a native list would. This view gets the rows as one JSON text,
 * and places, moves and drags them by itself.
 */
export function NativeDayListBody(props: PageProps) {
  const body = useRef<DayListBodyHandle | null>(null);
  const rowsRef = useRef<DayRow[]>([]);
  const homeRef = useRef<DayPageHomeHandle | null>(null);
  const folds = useFoldsHeldByEdit();
  const page = useDayListPage(props, { body, rowsRef, homeRef, leavingIds: folds.leavingIds, lazy: true });
  const { filteredTasks, allClearItem, isFocusSessionActive, bottomChromeHeight } = page;
  const { isActive } = props;

  const pageRef = useRef<View>(null);
  const { scroll, commands } = usePageScroll(page);
  const list = useRef<DayListRowsHandle>(null);
  const below = useSharedValue(0);
  const belowRows = useMemo<LiveStyle>(
    () => ({ follows: [below], now: () => ({ transform: below.get() ? [{ translateY: below.get() }] : [] }) }),
    [below],
  );
  const latest = useRef(page);
  latest.current = page;
  const [callbacks] = useState(() => rowCallbacks(latest));

  const rows = useMemo(
    () => (allClearItem ? filteredTasks.filter(isRow) : filteredTasks),
    [filteredTasks, allClearItem],
  );
  const { hideActive, listFilteredTasks, hidesCompleted, completedRevealed } = page;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the two are all that it reads.
  const hiddenIds = useMemo(() => hiddenIdsOf(page), [hideActive, listFilteredTasks]);
  const viewKey = viewKeyOf(page);
  const completedShown = hidesCompleted && completedRevealed;

  const away = useRowsAway({ rows, viewKey, revealed: completedShown }, hiddenIds, isActive);
  const goHome = useGoingHome(page, homeRef, away.hold);
  const [flashRow] = useState(() => (id: string, pulses: number) => list.current?.flashRow(id, pulses));
  const glow = useRowGlow(page);
  const flashAddedRow = useAddedRowFlash(page, glow, {
    onFlash: flashRow,
    lift({ id }) {
      const native = list.current?.rowProps(id);
      if (native) refs.liftAddedRow?.({ native, pageRef, scrollSV: page.listScrollOffsetY, ...glow.values });
    },
  });
  useHighlightFlash(page, rows, flashRow);
  useArrivalShift(page, rows);

  const [handle] = useState(
    (): DayListBodyHandle => ({
      ...commands,
      revealsWithModel: true,
      // The list itself animates a row out as soon as the page no longer passes it, so most of these do nothing.
      exit: { cancel: () => false, begin: folds.begin, goHome, collapse() {}, expand() {} },
      beginRemoval: () => false,
      rowsAway: away.rowsAway,
      flashAddedRow,
      flashEditedRow: ({ id }) => flashRow(id, 1),
    }),
  );
  body.current = handle;

  const content = (
    <>
      {page.listHeaderComponent}
      <PageRows
        ref={list}
        rows={rows}
        viewKey={viewKey}
        completedShown={completedShown}
        hiddenIds={hiddenIds}
        revealTo={revealTargetOf(page, rows)}
        newRowIds={page.newRowIds}
        isActive={isActive}
        manualSort={page.sortMode === 'manual'}
        editOnTap={page.editOnTap}
        sessionLive={isFocusSessionActive}
        topInset={FILTERS_HEIGHT}
        bottomInset={bottomChromeHeight}
        below={below}
        {...callbacks}
      />
      {rows.length === 0 && <View style={styles.empty}>{page.listEmptyComponent}</View>}
      {rows.length > 0 && allClearItem && (
        <LiveView live={belowRows}>
          <AllClearItem item={allClearItem} onEntered={page.onAllClearEntered} />
        </LiveView>
      )}
    </>
  );
  return (
    <PageFrame page={page} pageRef={pageRef} scroll={scroll}>
      {content}
    </PageFrame>
  );
}

const styles = StyleSheet.create({
  empty: { flexGrow: 1 },
});
