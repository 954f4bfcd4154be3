import type { Bookmark, List } from '../db/records';
import { draftListIdFor, draftSessionOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { LIST_FILTER_ALL } from '../ui/uiConstants';
import { bookmarkShownIn } from './rowPlacement';

// While the user looks at a bookmark's section, the composer offers to file the next task there.

/**
 * Debounce: while the page scrolls, the same bookmark's section must stay in view for this long before it is offered.
 */
export const REACH_SETTLE_MS = 300;

export interface BookmarkSlots {
  dividers: Array<{ id: string; index: number }>;
  /**
   * The index after the last bookmark or open row. Only completed rows, their toggle and the all-clear block come
   * later.
   */
  openEnd: number;
}

export interface ReachWindow {
  offset: number;
  viewport: number;
  topInset: number;
  bottomInset: number;
  rowHeight: number;
}

export const NO_BOOKMARKS: BookmarkSlots = { dividers: [], openEnd: 0 };

export function bookmarkSlotsOf(
  rows: ReadonlyArray<{ id: string; _kind?: string; completed?: boolean }> | null | undefined,
): BookmarkSlots {
  const dividers: BookmarkSlots['dividers'] = [];
  let openEnd = 0;
  rows?.forEach(({ id, _kind, completed }, index) => {
    const isBookmark = _kind === 'bookmark';
    if (isBookmark) dividers.push({ id, index });
    if (isBookmark || ((_kind === 'task' || _kind === 'note') && !completed)) openEnd = index + 1;
  });
  return dividers.length ? { dividers, openEnd } : NO_BOOKMARKS;
}

/** The bookmark whose section the user is looking at; null at the top of the list. */
export function bookmarkInReach({ dividers, openEnd }: BookmarkSlots, window: ReachWindow): string | null {
  'worklet';
  const { offset, viewport, topInset, bottomInset, rowHeight } = window;
  if (!dividers.length || !(viewport > 0) || !(rowHeight > 0) || offset < rowHeight / 2) return null;

  const viewTop = offset + topInset;
  const viewBottom = offset + viewport - bottomInset;
  let above: string | null = null;
  let inSight: string | null = null;
  for (const { id, index } of dividers) {
    const top = topInset + index * rowHeight;
    if (top < viewTop) above = id;
    else if (top + rowHeight <= viewBottom) inSight = id;
  }
  return inSight ?? (Math.floor(offset / rowHeight) < openEnd ? above : null);
}

const showsInAll = (lists: readonly List[], listId: string) =>
  lists.some(({ id, hiddenFromAll }) => id === listId && !hiddenFromAll);

/**
 * Whether a task of this list would show below the bookmark. A bookmark that has a list shows only among that list's
 * tasks. Any other shows only under the All filter, which leaves out the tasks of hidden lists.
 */
function drawnUnder(
  state: RootState,
  bookmark: Bookmark | null | undefined,
  listId: string | null | undefined,
): boolean {
  if (!bookmark) return false;
  return bookmark.listId ? bookmark.listId === listId : !listId || showsInAll(state.lists.lists, listId);
}

const bookmarkOn = (state: RootState, day: string, bookmarkId: string) =>
  state.bookmarks.bookmarks[day]?.find(({ id }) => id === bookmarkId);

/**
 * The bookmark under which the composer offers to file the next task. Null if it does not fit the day and filter on the
 * screen, or the draft's list.
 */
export function bookmarkOfferOf(state: RootState, fallbackListId: string | null): Bookmark | null {
  const { bookmarkOffer, activeFilterId, tempTask, viewMode } = state.nonPersistent;
  const filter = activeFilterId ?? LIST_FILTER_ALL.id;
  if (!bookmarkOffer || bookmarkOffer.day !== state.app.selectedDate || bookmarkOffer.filter !== filter) return null;
  if (state.settings.separateNotes && viewMode === 'notes') return null;

  const bookmark = bookmarkOn(state, bookmarkOffer.day, bookmarkOffer.id);
  if (!bookmark || !bookmarkShownIn(bookmark, filter)) return null;
  return drawnUnder(state, bookmark, draftListIdFor(tempTask, activeFilterId, fallbackListId)) ? bookmark : null;
}

/** The bookmark under which the next task is filed; null if none is chosen, or if the task would not show below it. */
export function draftBookmarkOf(
  state: RootState,
  { listId, day }: { listId: string | null; day: string | null | undefined },
): Bookmark | null {
  const { draftBookmarkId } = state.nonPersistent;
  const bookmark = draftBookmarkId && day ? bookmarkOn(state, day, draftBookmarkId) : null;
  return bookmark && drawnUnder(state, bookmark, listId) ? bookmark : null;
}

/** The list that a new task from the composer will get. */
export function draftTaskListOf(state: RootState, fallbackListId: string | null): string | null {
  const session = state.nonPersistent;
  if (draftSessionOf(session)) return session.tempTask.listId ?? fallbackListId ?? null;
  return draftListIdFor(session.tempTask, session.activeFilterId, fallbackListId) ?? null;
}

export function dividerLabelOf(bookmark: { label?: unknown } | null | undefined): string {
  return typeof bookmark?.label === 'string' ? bookmark.label.trim() : '';
}
