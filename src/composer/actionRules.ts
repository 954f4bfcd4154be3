import { MAX_ATTACHMENTS_PER_TASK } from '../attachments/attachmentFiles';
import { selectAttachmentCount, selectDraftAttachments } from '../attachments/attachmentsSlice';
import type { SlotAction } from '../db/composerSlots';
import { device } from '../platform/device';
import { selectActiveSortMode } from '../store/listsSlice';
import type { SessionRow } from '../store/sessionSelectors';
import type { TempTask } from '../store/sessionSlice';
import { selectIsResourceShared, selectIsViewerForItem } from '../store/sharingRights';
import type { RootState } from '../store/state';
import { MAX_LISTS } from '../ui/uiConstants';

/** False only for the camera action, on a device without a camera. */
export const canCarryOut = (action: string) => action !== 'camera' || !!device().camera;

/** What decides whether an action is offered for an item. */
export interface ActionContext {
  isViewerRow: boolean;
  hasId: boolean;
  atAttachmentCap: boolean;
  isNote: boolean;
  isBookmark: boolean;
  /** True for a draft while the rows are in the user's own order. Only then is "add bookmark" offered. */
  draftInManualSort: boolean;
  isDraftContext: boolean;
  listCount: number;
  rowListIsShared: boolean;
}

export function actionEnabled(action: string, context: ActionContext): boolean {
  if (context.isViewerRow) return false;
  const isTask = context.hasId && !context.isNote && !context.isBookmark;
  switch (action) {
    case 'camera':
    case 'gallery':
    case 'attach':
      return isTask && !context.atAttachmentCap;
    case 'newNote':
    case 'setReminder':
      return isTask;
    case 'assign':
      return isTask && context.rowListIsShared;
    case 'addBookmark':
      return context.draftInManualSort;
    case 'newList':
      return context.isDraftContext && context.listCount < MAX_LISTS;
    default:
      return false;
  }
}

const inManualSort = (state: RootState) => selectActiveSortMode(state) === 'manual';

const rowContext = (state: RootState, row: TempTask): ActionContext => ({
  isViewerRow: selectIsViewerForItem(state, row),
  hasId: !!row.id,
  atAttachmentCap: !!row.id && selectAttachmentCount(state, row.id) >= MAX_ATTACHMENTS_PER_TASK,
  isNote: row._kind === 'note',
  isBookmark: row._kind === 'bookmark',
  draftInManualSort: false,
  isDraftContext: false,
  listCount: state.lists.lists.length,
  rowListIsShared: selectIsResourceShared(state, row.listId),
});

/** The context of the item that is being written or edited. */
export function sessionActionContext(state: RootState): ActionContext {
  const item = state.nonPersistent.tempTask;
  const context = rowContext(state, item);
  if (item.type !== 'draft') return context;
  return {
    ...context,
    atAttachmentCap: !!item.id && selectDraftAttachments(state, item.id).length >= MAX_ATTACHMENTS_PER_TASK,
    draftInManualSort: inManualSort(state),
    isDraftContext: true,
  };
}

/** Whether an action will be available for a draft that is not open yet, and may not even have an id. */
export function actionEnabledForDraft(state: RootState, draft: TempTask | undefined, action: SlotAction): boolean {
  const staged = draft?.id ? selectDraftAttachments(state, draft.id).length : 0;
  return (
    canCarryOut(action) &&
    actionEnabled(action, {
      isViewerRow: false,
      hasId: true,
      atAttachmentCap: staged >= MAX_ATTACHMENTS_PER_TASK,
      isNote: false,
      isBookmark: false,
      draftInManualSort: inManualSort(state),
      isDraftContext: true,
      listCount: state.lists.lists.length,
      rowListIsShared: false,
    })
  );
}

/** Whether an action will be available for a row whose edit has not begun. */
export function actionEnabledForRow(state: RootState, row: SessionRow, action: SlotAction): boolean {
  return canCarryOut(action) && actionEnabled(action, rowContext(state, row));
}
