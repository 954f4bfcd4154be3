import { useMemo, useState } from 'react';
import { shallowEqual, useSelector } from 'react-redux';
import { normalizeSlotAction, SLOT_NONE, type SlotAction } from '../db/composerSlots';
import { selectActiveSortMode } from '../store/listsSlice';
import { draftOf, editSessionOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { bindActions, type CommittedRef, type ComposerActionHandlers } from './actionHandlers';
import {
  type ActionContext,
  actionEnabled,
  actionEnabledForDraft,
  canCarryOut,
  sessionActionContext,
} from './actionRules';

const NOBODY_ASKS: CommittedRef = { current: false };

export interface ComposerActions extends Pick<ActionContext, 'isViewerRow' | 'atAttachmentCap'> {
  handlers: ComposerActionHandlers;
  enabledFor(action: string): boolean;
  createBookmark(label: string, options?: { keepDraft?: boolean }): void;
}

/**
 * The actions for the item being written or edited. They act on that item as it was at the last render, even if the
 * store holds a newer version of it.
 */
export function useComposerActions({
  committedRef = NOBODY_ASKS,
}: {
  committedRef?: CommittedRef;
} = {}): ComposerActions {
  const item = useSelector((state: RootState) => state.nonPersistent.tempTask);
  const context = useSelector(sessionActionContext, shallowEqual);
  const { isViewerRow, atAttachmentCap } = context;
  return useMemo(
    () => ({
      ...bindActions({ item, atAttachmentCap, committedRef }),
      enabledFor: (action) => canCarryOut(action) && actionEnabled(action, context),
      isViewerRow,
      atAttachmentCap,
    }),
    [item, committedRef, context, isViewerRow, atAttachmentCap],
  );
}

export interface QuickActionAvailability {
  action: SlotAction;
  available: boolean;
  /** Whether the action will be available once the user writes a new task. */
  ahead: boolean;
}

/** Whether the quick action is available. With `draftOnly`, an edit of a row does not change the answer. */
export function useQuickActionAvailability({ draftOnly = false } = {}): QuickActionAvailability {
  const action = useSelector((state: RootState) => normalizeSlotAction(state.settings.composerSlotRight, SLOT_NONE));
  const manual = useSelector((state: RootState) => selectActiveSortMode(state) === 'manual');
  const editing = useSelector((state: RootState) => editSessionOf(state.nonPersistent));
  const { enabledFor } = useComposerActions();
  const isPosition = action === 'newTaskPosition';
  const ahead = useSelector((state: RootState) =>
    isPosition ? manual : draftOnly && actionEnabledForDraft(state, draftOf(state.nonPersistent), action),
  );

  const now = isPosition ? manual && !editing : enabledFor(action);
  const [last, setLast] = useState({ action, available: now });
  const frozen = draftOnly && editing && last.action === action;
  if (!frozen && (last.action !== action || last.available !== now)) setLast({ action, available: now });

  if (action === SLOT_NONE) return { action, available: false, ahead: false };
  return { action, available: frozen ? last.available : now, ahead };
}
