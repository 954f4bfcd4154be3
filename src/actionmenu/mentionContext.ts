import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import { mentionStore } from '../composer/mentionStore';
import { EMPTY_ASSIGNEES, normalizeAssigneeIds } from '../db/assignees';
import { useAssignableMembers } from '../sharing/listRoster';
import { editSessionOf } from '../store/sessionSelectors';
import { selectIsViewerForResource } from '../store/sharingRights';
import type { RootState } from '../store/state';

/** Whether what is being written or edited can have assignees. */
export function selectTakesAssignees(state: RootState): boolean {
  const { tempTask, composerMenuVisible, viewMode } = state.nonPersistent;
  const isEditing = editSessionOf(state.nonPersistent);
  if (!isEditing && !composerMenuVisible) return false;
  if (!tempTask?.listId || tempTask._kind === 'note' || tempTask._kind === 'bookmark') return false;
  // In the notes view a draft becomes a note, which has no assignees.
  if (!isEditing && state.settings.separateNotes && viewMode === 'notes') return false;
  return !selectIsViewerForResource(state, tempTask.listId);
}

/** Tells the mention store which people can be assigned to the composer's task, and which already are. */
export function useMentionContext() {
  const { t } = useTranslation();
  const listId = useSelector((state: RootState) => state.nonPersistent.tempTask?.listId ?? null);
  const assigned = useSelector((state: RootState) => state.nonPersistent.tempTask?.assigneeUserIds ?? EMPTY_ASSIGNEES);
  const userId = useSelector((state: RootState) => state.auth.user?.id);
  const eligible = useSelector(selectTakesAssignees);
  const roster = useAssignableMembers(listId);
  const assigneeIds = useMemo(() => normalizeAssigneeIds(assigned), [assigned]);
  const selfAlias = t('assign.me');

  useEffect(() => {
    mentionStore.setContext({ roster, assigneeIds, eligible, canShare: !!userId, selfAlias });
  }, [roster, assigneeIds, eligible, userId, selfAlias]);
  return { listId, assigneeIds, roster, selfId: userId?.toLowerCase() };
}
