import { useEffect, useMemo } from 'react';
import { useSelector } from 'react-redux';
import { moveDraftAttachmentsToTask, selectDraftAttachments } from '../attachments/attachmentsSlice';
import { enqueue } from '../attachments/attachmentUploader';
import { draftBookmarkOf, draftTaskListOf } from '../day/bookmarkReach';
import { newRowDay, newRowSortKey, rowsBeside, sectionSortKey } from '../day/rowPlacement';
import { announceArrival } from '../daylist/rowArrivals';
import type { NewTaskPosition } from '../db/records';
import { newId } from '../lib/ids';
import { onDraftDay, presetReminderDate } from '../notifications/reminderDates';
import { getState, getStore, getStoreView } from '../store/access';
import { setSelectedDate } from '../store/appDaySlice';
import { listStillThere, selectFallbackList } from '../store/listsSlice';
import refs, { bustSortCaches } from '../store/refManager';
import { scheduleTaskNotification } from '../store/reminders';
import { draftListIdFor, draftOf } from '../store/sessionSelectors';
import {
  armDraftBookmark,
  clearTempTaskProps,
  dropDraftChoices,
  setActiveFilter,
  setComposerMenuVisible,
  setItem,
  setScheduleMenuVisible,
  type TempTask,
} from '../store/sessionSlice';
import type { RootState, TolvoStore } from '../store/state';
import { addTask } from '../store/tasksSlice';
import { followDraft } from './keptDraft';

export interface DraftSessionHost {
  mention: { reset(text: string): void };
  /** Empties the text field for new tasks. */
  clearComposerText(): void;
}

export interface DraftSession {
  beginComposerSession(): void;
  /** Turns the draft into a task and ends the writing session. */
  submit(text: string | null | undefined): void;
  /** Ends the writing session. A draft that still has text also keeps what was chosen for it, such as its list. */
  close(text: string | null | undefined): void;
  /** To be called when the text has become something else, such as a note: empties the draft. */
  textTaken(): void;
}

const NO_PEOPLE: string[] = [];

const hasAssignees = (draft: TempTask) => !!draft.assigneeUserIds?.length;

const NO_REMINDER: Partial<TempTask> = { scheduleOptionId: null, time: null };

/** An unreadable time counts as past. */
const liesAhead = (time: string) => Date.parse(time) > Date.now();

/** Continues the draft as it was left; a new one goes into the list that the filter shows. */
function begin({ dispatch }: TolvoStore): void {
  const state = getState();
  const { tempTask, activeFilterId } = state.nonPersistent;
  const fallbackListId = selectFallbackList(getStoreView()?.getState() ?? state)?.id ?? null;
  const listId = listStillThere(state, draftListIdFor(tempTask, activeFilterId, fallbackListId));
  refs.draftAwaitsMedia = false;
  if (tempTask.type !== 'draft') dispatch(clearTempTaskProps());
  dispatch(
    setItem({
      id: tempTask.id || newId(),
      type: 'draft',
      listId,
      // The people assigned are dropped if they were members of a list that is gone.
      ...(hasAssignees(tempTask) && listId !== tempTask.listId && { assigneeUserIds: NO_PEOPLE }),
      ...(tempTask.time && !liesAhead(tempTask.time) && NO_REMINDER),
    }),
  );
  dispatch(setComposerMenuVisible(true));
}

/** The new task's reminder time, on the task's day. A preset such as "in an hour" counts from now. */
function reminderTimeOf(draft: TempTask, shown: RootState): string | null {
  const day = shown.app.selectedDate;
  const preset = shown.schedule.scheduleOptions.find(({ id }) => id === draft.scheduleOptionId);
  const isCounted = preset?.type === 'offset' || !draft.time;
  const picked = (isCounted && presetReminderDate(preset, day)) || new Date(draft.time ?? Number.NaN);
  if (Number.isNaN(picked.getTime())) return draft.time ?? null;
  return onDraftDay(picked, day).toISOString();
}

/** The sort key of a task under the draft's bookmark. Null without a bookmark, or when no free key is left there. */
function keyUnderBookmark(state: RootState, listId: string | null, day: string, position: NewTaskPosition) {
  const bookmark = draftBookmarkOf(state, { listId, day });
  if (!bookmark) return null;
  const { rows, bookmarks } = rowsBeside(state, { id: null, kind: 'task', dateString: day });
  try {
    return sectionSortKey(bookmark, rows, bookmarks, position);
  } catch {
    // No sort key is free under the bookmark, so the task goes where new tasks usually go.
    return null;
  }
}

function submitDraft(store: TolvoStore, host: DraftSessionHost, text: string): void {
  const { dispatch } = store;
  const state = store.getState();
  const shown = getStoreView()?.getState() ?? state;
  const draft = state.nonPersistent.tempTask;
  const { selectedDate } = shown.app;
  const position: NewTaskPosition = shown.settings.newTaskPosition || 'top';

  const id = draft.id || newId();
  const time = reminderTimeOf(draft, shown);
  const listId = listStillThere(state, draftTaskListOf(state, selectFallbackList(shown)?.id ?? null));
  const day = newRowDay(selectedDate, state.app.todayDate);

  const sectionKey = keyUnderBookmark(state, listId, day, position);
  if (sectionKey) bustSortCaches(day);

  const earlierAddedRowId = refs.addedRowId;
  refs.addedRowId = id;
  announceArrival(id, {
    slide: (!!sectionKey || listId === state.nonPersistent.activeFilterId) && day === selectedDate,
  });
  const added = dispatch(
    addTask({
      id,
      text,
      dateString: day,
      // A task written on the page of a past day goes to today, but counts as carried over since that day.
      firstDueDate: selectedDate,
      listId,
      newTaskPosition: position,
      sortKey: sectionKey ?? newRowSortKey(state, { kind: 'task', dateString: day }, position),
      time,
      scheduleOptionId: draft.scheduleOptionId,
      // The people assigned are dropped if they were members of a chosen list that is gone.
      assigneeUserIds: draft.listId && listId !== draft.listId ? NO_PEOPLE : draft.assigneeUserIds,
    }),
  );
  if (!added) {
    // By now the user may only view this list. The text, its photos and its reminder stay in the composer.
    refs.addedRowId = earlierAddedRowId;
    return;
  }

  if (day !== selectedDate) dispatch(setSelectedDate(day));
  if (draft.id) {
    const attachments = selectDraftAttachments(shown, draft.id);
    dispatch(moveDraftAttachmentsToTask({ draftId: draft.id, realTaskId: id }));
    for (const attachment of attachments) enqueue(attachment.id, { quiet: true });
  }
  if (!sectionKey) dispatch(setActiveFilter(listId));
  // Clears the chosen bookmark, which was for this task alone. The end of the writing session also clears it, but not
  // if the user pressed Return before the session had begun.
  if (state.nonPersistent.draftBookmarkId) dispatch(armDraftBookmark(null));
  if (time) scheduleTaskNotification(id, text, time);

  host.clearComposerText();
  host.mention.reset('');
  dispatch(dropDraftChoices());
  // A new id, so that the next draft starts without attachments.
  dispatch(setItem({ id: newId() }));
  dispatch(setComposerMenuVisible(false));
  dispatch(setScheduleMenuVisible(false));
}

/** Empties the draft after its text was used for something else, such as a note. Its photos stay for the next task. */
export function draftTextTaken(store: TolvoStore): void {
  refs.clearComposerText?.();
  store.dispatch(dropDraftChoices());
}

/** Ends a draft's writing session. A draft with neither text nor attachments also loses what was chosen for it. */
export function closeDraft(store: TolvoStore, text: string | null | undefined): void {
  store.dispatch(setComposerMenuVisible(false));
  store.dispatch(setScheduleMenuVisible(false));
  const state = store.getState();
  const isEmpty = !text?.trim() && !selectDraftAttachments(state, state.nonPersistent.tempTask.id ?? '').length;
  if (isEmpty && !refs.draftAwaitsMedia) store.dispatch(dropDraftChoices());
}

export function createDraftSession(host: DraftSessionHost): DraftSession {
  const withStore = (run: (store: TolvoStore) => void) => {
    const store = getStore();
    if (store) run(store);
  };
  return {
    beginComposerSession: () => withStore(begin),

    submit(given) {
      const text = given?.trim();
      if (text) withStore((store) => submitDraft(store, host, text));
    },

    close: (text) => withStore((store) => closeDraft(store, text)),

    textTaken: () => withStore(draftTextTaken),
  };
}

/** The writing session for new tasks. Its arguments must be stable, otherwise each render makes a new session. */
export function useDraftSession({ mention, clearComposerText }: DraftSessionHost) {
  const draftAttachments = useSelector((state: RootState) =>
    selectDraftAttachments(state, draftOf(state.nonPersistent)?.id ?? ''),
  );
  const session = useMemo(() => createDraftSession({ mention, clearComposerText }), [mention, clearComposerText]);
  useEffect(() => followDraft(getStore() as TolvoStore), []);
  return { ...session, draftAttachments };
}
