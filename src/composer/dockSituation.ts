import { useSelector } from 'react-redux';
import { bookmarkOfferOf, dividerLabelOf, draftBookmarkOf, draftTaskListOf } from '../day/bookmarkReach';
import { newRowDay } from '../day/rowPlacement';
import { bellWaiting } from '../notifications/bell';
import { selectWaiting } from '../notifications/useBell';
import { displayLabel } from '../sharing/people';
import { selectFallbackList } from '../store/listsSlice';
import { draftOf, draftSessionOf, writtenListId } from '../store/sessionSelectors';
import { selectIsViewerForResource, selectSharedWithMeEntryForResource } from '../store/sharingRights';
import type { RootState } from '../store/state';

/** The id of the list that locks the composer: new tasks would go to it, but the user may only view it. Else null. */
function selectLockedList(state: RootState): string | null {
  const listId = writtenListId(state.nonPersistent);
  return selectIsViewerForResource(state, listId) ? listId : null;
}

function selectOwnerName(state: RootState): string {
  const listId = selectLockedList(state);
  const owner = listId && selectSharedWithMeEntryForResource(state, listId)?.owner;
  return owner ? displayLabel(owner) : '';
}

const fallbackId = (state: RootState) => selectFallbackList(state)?.id ?? null;

/** The bookmark under which the next task would go, if there is one. */
function selectDraftBookmark(state: RootState) {
  const day = newRowDay(state.app.selectedDate, state.app.todayDate);
  return draftBookmarkOf(state, { listId: draftTaskListOf(state, fallbackId(state)), day });
}

const selectInbox = (state: RootState) => !state.settings.separateNotes && bellWaiting(selectWaiting(state));

/** All that the composer for new tasks reads from the store. */
export function useDockSituation() {
  const live = useSelector((state: RootState) => draftSessionOf(state.nonPersistent));
  const sheetOpen = useSelector((state: RootState) => state.nonPersistent.scheduleMenuVisible);
  const split = useSelector((state: RootState) => !!state.settings.separateNotes);
  const notesView = useSelector((state: RootState) => state.nonPersistent.viewMode === 'notes');
  const reminder = useSelector((state: RootState) => {
    const draft = draftOf(state.nonPersistent);
    return !!draft?.scheduleOptionId || !!draft?.time;
  });
  const offer = useSelector((state: RootState) => bookmarkOfferOf(state, fallbackId(state)));
  const draftBookmark = useSelector(selectDraftBookmark);
  return {
    live,
    sheetOpen,
    menuOpen: sheetOpen && live,
    split,
    notesMode: split && notesView,
    selectedDate: useSelector((state: RootState) => state.app.selectedDate),
    today: useSelector((state: RootState) => state.app.todayDate),
    inbox: useSelector(selectInbox),
    locked: useSelector((state: RootState) => !!selectLockedList(state)),
    ownerName: useSelector(selectOwnerName),
    reminder,
    /** The name of the bookmark under which the composer offers to file the next task; null without such an offer. */
    offerLabel: offer && dividerLabelOf(offer),
    draftBookmarkId: draftBookmark?.id ?? null,
    draftBookmarkLabel: draftBookmark && dividerLabelOf(draftBookmark),
  };
}

export type DockSituation = ReturnType<typeof useDockSituation>;
