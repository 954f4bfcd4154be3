import { type RefObject, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { type SharedValue, useSharedValue } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { shallowEqual, useDispatch, useSelector } from 'react-redux';
import type { AllClearRow } from '../daylist/allClear';
import { type DayRow, type ItemRow, tagBookmark, tagNote, tagTask } from '../daylist/dayRow';
import {
  applyHideCompleted,
  COMPLETED_TOGGLE_ID,
  COMPLETED_TOGGLE_KIND,
  type CompletedToggleRow,
  completedToggleAnchor,
  placeReturned,
  withCompletedToggle,
} from '../daylist/hideCompleted';
import type { List, NewTaskPosition } from '../db/records';
import type { PageProps } from '../home/InfinitePager';
import { generateDay } from '../lib/dates';
import { selectUnseenById } from '../notifications/unseenSlice';
import { EMPTY_ROW_IDS, newRowIdsIn } from '../notifications/unseenVisits';
import { selectBookmarksByDate } from '../store/bookmarksSlice';
import { hidesCompletedOn } from '../store/completedHiding';
import { selectActiveSortMode } from '../store/listsSlice';
import { selectNotesAcrossDays, selectNotesByDate } from '../store/notesSlice';
import refs, { NOTES_VIEW_SORT_KEY } from '../store/refManager';
import { leadsBackToToday } from '../store/sessionSelectors';
import type { RootState, TolvoStore } from '../store/state';
import { selectTasksByDate } from '../store/tasksSlice';
import type { Theme } from '../ui/colorThemes';
import { COMPOSER_DOCK_CLEARANCE, LIST_FILTER_ALL, TODAY_ROW_HEIGHT } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { sortTasksByMode } from './rowOrder';
import { allClearRow, useAllClear } from './useAllClear';
import { useDayOrder } from './useDayOrder';

/**
 * What a day page can ask of its body, the component that draws its rows. Call these functions in callbacks and effects
 * only, never while rendering.
 */
export interface DayListBodyHandle {
  scrollToOffset(y: number, animated: boolean): void;
  /** Scrolls to a row. `viewPosition` is where in the viewport the row ends up: 0 at the top, 1 at the bottom. */
  scrollToIndex(index: number, viewPosition: number): void;
  setScrollEnabled(enabled: boolean): void;
  /** True if the body itself scrolls completed rows into view when they are revealed, so that the page need not. */
  revealsWithModel: boolean;
  exit: CompletedExitHandle;
  /** Animates the row out and then deletes it. When it returns false, the caller deletes the row. */
  beginRemoval(row: DayRow): boolean;
  /** True while rows move. Their places cannot be relied on until they have stopped. */
  rowsAway(): boolean;
  flashAddedRow(flash: { id: string; rowIndex: number; item: DayRow; moved: boolean; target: number | null }): void;
  flashEditedRow(flash: { id: string; rowIndex: number }): void;
}

export interface CompletedExitHandle {
  /** Calls off the row's pending exit or move; false when there was none. */
  cancel(id: string): boolean;
  begin(id: string): void;
  goHome(id: string, completing: boolean): void;
  collapse(): void;
  expand(): void;
}

export interface DayPageHomeHandle {
  /** The ids of all rows as a fresh sort would order them. */
  order(): string[];
  /** Call when rows have moved to where a fresh sort puts them. `landedOrder` is the order on the screen by then. */
  commit(returnedIds: readonly string[], landedOrder: readonly string[]): void;
}

export interface DayListBodyOptions {
  body: RefObject<DayListBodyHandle | null>;
  rowsRef: RefObject<DayRow[]>;
  homeRef: RefObject<DayPageHomeHandle | null>;
  /** Completed rows that the page still shows, because their exit animation has not ended. */
  leavingIds?: ReadonlySet<string>;
  completedCollapsing?: boolean;
  /** Lets a page that is not on the screen apply a new filter or sort mode later than the page that is. */
  lazy?: boolean;
}

/**
 * One page's rows, settings and shared values. The row actions, the viewport tracking and the chrome all get this
 * record. Its references and animated values are the same objects for the page's life.
 */
export interface DayRows {
  theme: Theme;
  dispatch: TolvoStore['dispatch'];
  page: PageProps;
  body: RefObject<DayListBodyHandle | null>;

  taskDate: string;
  taskDateRef: RefObject<string>;
  todayDate: string;
  isToday: boolean;
  /** A list id, or the id of the All filter. */
  activeFilter: string | number;
  /** The filtered list's id; null under the All filter. */
  filterListId: string | null;
  /** The filtered list; null under the All filter, and when the list is gone. */
  filterList: List | null;
  /** The lists that the All filter leaves out. */
  hiddenListIds: ReadonlySet<string>;
  sortMode: string;
  newTaskPosition: NewTaskPosition;
  separateNotes: boolean;
  notesViewActive: boolean;
  editOnTap: boolean;

  hidesCompleted: boolean;
  /** Whether the user has revealed the hidden completed rows. */
  completedRevealed: boolean;
  setCompletedRevealed(revealed: boolean): void;
  rowsRevealed: boolean;
  hideActive: boolean;
  hideActiveRef: RefObject<boolean>;
  goesHomeRef: RefObject<boolean>;
  /** The number on the toggle, the row that reveals or hides the completed rows. */
  completedCount: number;

  /** The day's rows of every list, as stored. */
  items: ItemRow[];
  /** `items` in the page's order. */
  orderedRows: ItemRow[];
  listFilteredTasks: ItemRow[];
  /** The rows that the page shows, with marker rows such as the toggle for completed ones. */
  filteredTasks: DayRow[];
  /** `filteredTasks` as of the last render, for callbacks. */
  rowsRef: RefObject<DayRow[]>;
  itemCount: number;
  incompleteCount: number;
  pinnedCount: number;
  toggleSlot: number;
  newRowIds: ReadonlySet<string>;
  /** The key of this page's sort caches in `refs`. */
  sortCacheKey: string;
  /** Sorts the page's rows again. Call it after changing the page's sort caches. */
  resortRows(): void;

  /** The content of the all-clear block while every task of today's page is done; null otherwise. */
  allClear: Pick<AllClearRow, 'hint' | 'token' | 'enters'> | null;
  /** The all-clear block as the last row; null when it is not due, or when the page has no other row to show. */
  allClearItem: AllClearRow | null;
  /** Makes the all-clear block animate in when it next appears. Call it before completing the day's last task. */
  armAllClear(): void;
  onAllClearEntered(token: number): void;

  currentlyEditingTaskId: string | null;
  isFocusSessionActive: boolean;
  highlightedTaskId: string | null;

  listScrollOffsetY: SharedValue<number>;
  containerHeight: SharedValue<number>;
  containerHeightRef: RefObject<number>;
  contentHeight: SharedValue<number>;
  latestScrollOffsetRef: RefObject<number>;
  preFocusScrollOffsetRef: RefObject<number | null>;
  /** Whether the user has touched the page since a row was highlighted. */
  isTouchedRef: RefObject<boolean>;
  expandScrollPendingRef: RefObject<boolean>;
  /** The row that was just deleted, which must not flash when its edit ends. */
  deletedRowIdRef: RefObject<string | null>;
  bottomChromeHeight: number;
  bottomChromeSV: SharedValue<number>;
}

/** One shared empty array: a new one each time would count as a change and re-render the page. */
const EMPTY_ARRAY = Object.freeze([]) as unknown as never[];

/** Whether both lists hold the same row ids in the same order. The rows themselves may have changed. */
export function sameRowOrder(
  a: ReadonlyArray<{ id: string }> | null | undefined,
  b: ReadonlyArray<{ id: string }>,
): boolean {
  return !!a && a.length === b.length && a.every(({ id }, index) => id === b[index].id);
}

const selectPageSettings = ({ settings, nonPersistent, app, lists }: RootState) => ({
  todayDate: app.todayDate,
  lists: lists.lists,
  separateNotes: !!settings.separateNotes,
  editOnTap: !!settings.editOnTap,
  hideCompleted: !!settings.hideCompletedMobile,
  newTaskPosition: settings.newTaskPosition || 'top',
  notesView: nonPersistent.viewMode === 'notes',
  liveFilter: nonPersistent.activeFilterId ?? LIST_FILTER_ALL.id,
  composerMenuVisible: nonPersistent.composerMenuVisible,
  currentlyEditingTaskId: nonPersistent.currentlyEditingTaskId,
  highlightedTaskId: nonPersistent.highlightedTaskId,
});

type PageSettings = ReturnType<typeof selectPageSettings>;

/** A page that is not on the screen may apply a new filter and sort mode later, so as not to delay the visible page. */
function useFilterAndSort({ liveFilter }: PageSettings, defers: boolean) {
  const liveSortMode = useSelector(selectActiveSortMode);
  const laterFilter = useDeferredValue(liveFilter);
  const laterSortMode = useDeferredValue(liveSortMode);
  return defers
    ? { activeFilter: laterFilter, sortMode: laterSortMode }
    : { activeFilter: liveFilter, sortMode: liveSortMode };
}

interface ItemsView {
  taskDate: string;
  notesViewActive: boolean;
  separateNotes: boolean;
  sortMode: string;
}

/** The day's tasks, notes and bookmarks. Bookmarks show only while the list is sorted by hand. */
function useDayItems({ taskDate, notesViewActive, separateNotes, sortMode }: ItemsView) {
  const showsBookmarks = sortMode === 'manual' && !notesViewActive;
  const dayTasks = useSelector((state: RootState) => selectTasksByDate(state, taskDate), shallowEqual);
  const notes = useSelector((state: RootState) => {
    if (notesViewActive) return selectNotesAcrossDays(state);
    return separateNotes ? EMPTY_ARRAY : selectNotesByDate(state, taskDate);
  }, shallowEqual);
  const bookmarks = useSelector(
    (state: RootState) => (showsBookmarks ? selectBookmarksByDate(state, taskDate) : EMPTY_ARRAY),
    shallowEqual,
  );
  const items = useMemo<ItemRow[]>(() => {
    const tasks = notesViewActive ? EMPTY_ARRAY : dayTasks;
    const rows = [...tasks.map(tagTask), ...notes.map(tagNote), ...bookmarks.map(tagBookmark)];
    return rows.length ? rows : EMPTY_ARRAY;
  }, [notesViewActive, dayTasks, notes, bookmarks]);
  return { dayTasks, items };
}

/** Under the All filter, rows of hidden lists are left out. Bookmarks of a list show only under that list. */
function filterByList(rows: ItemRow[], filterListId: string | null, hiddenListIds: ReadonlySet<string>): ItemRow[] {
  const shown = rows.filter(({ _kind, listId }) => {
    if (filterListId !== null) return listId === filterListId;
    return !listId || (_kind !== 'bookmark' && !hiddenListIds.has(listId));
  });
  return shown.length === rows.length ? rows : shown;
}

/**
 * Refs and animated values that the page shares with its callbacks. They are the same objects for the page's whole
 * life.
 */
function usePageReferences(taskDate: string) {
  return {
    taskDateRef: useRef(taskDate),
    hideActiveRef: useRef(false),
    goesHomeRef: useRef(false),
    containerHeightRef: useRef(0),
    latestScrollOffsetRef: useRef(0),
    preFocusScrollOffsetRef: useRef<number | null>(null),
    isTouchedRef: useRef(false),
    expandScrollPendingRef: useRef(false),
    deletedRowIdRef: useRef<string | null>(null),
    listScrollOffsetY: useSharedValue(0),
    containerHeight: useSharedValue(0),
    contentHeight: useSharedValue(0),
  };
}

/**
 * The height that the composer and the button back to today cover at the page's bottom. An empty page does not count
 * the button, so that its text stays centred.
 */
function useBottomChrome(day: string, hasRows: boolean) {
  const hasButton = useSelector((state: RootState) => hasRows && leadsBackToToday(state, day));
  const dock = useSafeAreaInsets().bottom + COMPOSER_DOCK_CLEARANCE;
  const bottomChromeHeight = hasButton ? dock + TODAY_ROW_HEIGHT : dock;
  const bottomChromeSV = useSharedValue(bottomChromeHeight);
  useEffect(() => bottomChromeSV.set(bottomChromeHeight), [bottomChromeHeight, bottomChromeSV]);
  return { bottomChromeHeight, bottomChromeSV };
}

interface ShownInput {
  rows: ItemRow[];
  hidesCompleted: boolean;
  completedRevealed: boolean;
  rowsRevealed: boolean;
  leavingIds: ReadonlySet<string>;
  isToday: boolean;
  /**
   * Whether the toggle for completed rows stays above the same row as before. True during an edit, and while the order
   * is frozen.
   */
  holdsToggle: boolean;
  /** The frozen order: the row ids in the order that the page keeps until the user asks for a fresh sort. */
  frozenIds: readonly string[] | null | undefined;
}

/** The rows that are not hidden, and the toggle row that counts the completed ones. */
function useShownRows(input: ShownInput) {
  const { rows, hidesCompleted, completedRevealed, rowsRevealed, leavingIds, isToday, holdsToggle, frozenIds } = input;
  const { rows: visibleRows, completedCount } = useMemo(
    () =>
      hidesCompleted ? applyHideCompleted(rows, { revealed: rowsRevealed, leavingIds }) : { rows, completedCount: 0 },
    [rows, hidesCompleted, rowsRevealed, leavingIds],
  );
  const toggleStands = completedCount > 0 && visibleRows.length > 0;

  const anchorRef = useRef<string | null>(undefined);
  const heldAnchor = holdsToggle ? anchorRef.current : undefined;
  const heldIds = useMemo(() => (frozenIds ? new Set(frozenIds) : undefined), [frozenIds]);
  const anchor = toggleStands
    ? completedToggleAnchor(visibleRows, { revealed: rowsRevealed, heldAnchor, heldIds })
    : null;
  anchorRef.current = toggleStands ? anchor : undefined;

  const shownRows = useMemo<Array<ItemRow | CompletedToggleRow>>(() => {
    if (!toggleStands) return visibleRows;
    const toggle: CompletedToggleRow = {
      id: COMPLETED_TOGGLE_ID,
      _kind: COMPLETED_TOGGLE_KIND,
      completed: false,
      pinned: false,
      count: completedCount,
      revealed: completedRevealed,
      today: isToday,
    };
    return withCompletedToggle(visibleRows, toggle, anchor);
  }, [visibleRows, toggleStands, completedCount, completedRevealed, isToday, anchor]);
  return { visibleRows, completedCount, shownRows, anchorRef };
}

/**
 * Call when rows have moved to their sorted places. Updates the frozen order, which the page still keeps: otherwise the
 * rows would jump back.
 */
function commitLanding(key: string, returnedIds: readonly string[], landedOrder: readonly string[]): void {
  const frozen = refs.frozenOrderIds[key];
  if (!frozen) return;
  const held = new Set(frozen);
  const landed = landedOrder.filter((id) => id !== COMPLETED_TOGGLE_ID);
  refs.frozenOrderIds[key] = placeReturned(frozen, new Set(returnedIds), landed, (id) => held.has(id));
}

/** One page's rows: ordered, filtered, and with marker rows such as the toggle for completed rows among them. */
export function useDayRows(page: PageProps, options: DayListBodyOptions): DayRows {
  const { body, rowsRef, homeRef, leavingIds = EMPTY_ROW_IDS, completedCollapsing = false, lazy = false } = options;
  const theme = useTheme();
  const dispatch = useDispatch<TolvoStore['dispatch']>();
  const settings = useSelector(selectPageSettings, shallowEqual);
  const { todayDate, lists, separateNotes, editOnTap, newTaskPosition, currentlyEditingTaskId } = settings;
  const taskDate = useMemo(() => generateDay(todayDate, page.index), [todayDate, page.index]);
  const references = usePageReferences(taskDate);
  const [completedRevealed, setCompletedRevealed] = useState(false);

  const isToday = taskDate === todayDate;
  const notesViewActive = separateNotes && settings.notesView;
  const hidesCompleted = settings.hideCompleted && hidesCompletedOn(taskDate, todayDate);
  const rowsRevealed = completedRevealed || completedCollapsing;
  const hideActive = hidesCompleted && !completedRevealed;
  const goesHome = hidesCompleted && completedRevealed;
  references.taskDateRef.current = taskDate;
  references.hideActiveRef.current = hideActive;
  references.goesHomeRef.current = goesHome;

  const { activeFilter, sortMode } = useFilterAndSort(settings, lazy && !page.isActive);
  const filterListId = activeFilter === LIST_FILTER_ALL.id ? null : String(activeFilter);
  const filterList = lists.find(({ id }) => id === filterListId) ?? null;
  const hiddenListIds = useMemo(
    () => new Set(lists.filter(({ hiddenFromAll }) => hiddenFromAll).map(({ id }) => id)),
    [lists],
  );

  const { dayTasks, items } = useDayItems({ taskDate, notesViewActive, separateNotes, sortMode });
  const sortCacheKey = notesViewActive ? NOTES_VIEW_SORT_KEY : taskDate;
  const { orderedRows, resortRows } = useDayOrder({
    sortCacheKey,
    items,
    sortMode,
    newTaskPosition,
    todayDate,
    taskDate,
    currentlyEditingTaskId,
    activeFilter,
    notesViewActive,
    separateNotes,
  });
  const listFilteredTasks = useMemo(
    () => filterByList(orderedRows, filterListId, hiddenListIds),
    [orderedRows, filterListId, hiddenListIds],
  );

  const { visibleRows, completedCount, shownRows, anchorRef } = useShownRows({
    rows: listFilteredTasks,
    hidesCompleted,
    completedRevealed,
    rowsRevealed,
    leavingIds,
    isToday,
    holdsToggle: !!refs.frozenOrderIds[sortCacheKey] || !!currentlyEditingTaskId,
    frozenIds: refs.frozenOrderIds[sortCacheKey],
  });

  const allClear = useAllClear({
    taskDate,
    activeFilter,
    dayTasks,
    filterList,
    hiddenListIds,
    visibleRows,
    showsToday: isToday && !notesViewActive,
    rows: listFilteredTasks,
    completedShown: !hidesCompleted || rowsRevealed,
  });
  const { isDue, stands, hint, token, enters } = allClear;
  const allClearItem = useMemo(() => (stands ? allClearRow(hint, token, enters) : null), [stands, hint, token, enters]);
  const filteredTasks = useMemo<DayRow[]>(
    () => (allClearItem ? [...shownRows, allClearItem] : shownRows),
    [shownRows, allClearItem],
  );

  const unseenById = useSelector(selectUnseenById);
  const lastNewIds = useRef(EMPTY_ROW_IDS);
  const newRowIds = useMemo(
    () => newRowIdsIn(filteredTasks, unseenById, lastNewIds.current),
    [filteredTasks, unseenById],
  );
  lastNewIds.current = newRowIds;

  rowsRef.current = filteredTasks;
  homeRef.current = {
    order: () =>
      sortTasksByMode(items, sortMode, [], [], { newTaskPosition, todayDate }).sortedTasksByMode.map(({ id }) => id),
    commit: (returnedIds, landedOrder) => {
      commitLanding(sortCacheKey, returnedIds, landedOrder);
      const toggleAt = landedOrder.indexOf(COMPLETED_TOGGLE_ID);
      anchorRef.current = toggleAt < 0 ? null : (landedOrder[toggleAt + 1] ?? null);
      resortRows();
    },
  };

  const openRows = visibleRows.filter(({ completed }) => !completed);
  return {
    ...references,
    ...useBottomChrome(taskDate, shownRows.length > 0),
    theme,
    dispatch,
    page,
    body,
    rowsRef,
    taskDate,
    todayDate,
    isToday,
    activeFilter,
    filterListId,
    filterList,
    hiddenListIds,
    sortMode,
    newTaskPosition,
    separateNotes,
    notesViewActive,
    editOnTap,
    hidesCompleted,
    completedRevealed,
    setCompletedRevealed,
    rowsRevealed,
    hideActive,
    completedCount,
    items,
    orderedRows,
    listFilteredTasks,
    filteredTasks,
    newRowIds,
    sortCacheKey,
    resortRows,
    itemCount: shownRows.length,
    incompleteCount: openRows.length,
    pinnedCount: openRows.filter(({ pinned }) => pinned).length,
    toggleSlot: filteredTasks.findIndex(({ id }) => id === COMPLETED_TOGGLE_ID),
    allClear: isDue ? { hint, token, enters } : null,
    allClearItem,
    armAllClear: allClear.armAllClear,
    onAllClearEntered: allClear.onAllClearEntered,
    currentlyEditingTaskId,
    isFocusSessionActive: settings.composerMenuVisible || !!currentlyEditingTaskId,
    highlightedTaskId: settings.highlightedTaskId,
  };
}
