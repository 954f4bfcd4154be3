import type { TextKey } from '../i18n/i18n';
import { editKindOf } from '../store/sessionSelectors';
import type { RootState } from '../store/state';

export type PickKind = 'task' | 'note' | 'bookmark' | 'draft';

export const PICK_HINT_KEYS: Record<PickKind, TextKey | null> = {
  task: 'calendarHeader.pickHintTask',
  note: 'calendarHeader.pickHintNote',
  draft: 'calendarHeader.pickHintDraft',
  // A bookmark cannot be moved to another day.
  bookmark: null,
};

/** The kind of item that a day is being picked for; null while none is being picked. */
export function selectPickKind({ nonPersistent }: Pick<RootState, 'nonPersistent'>): PickKind | null {
  const { calendarPickMode, currentlyEditingTaskId, tempTask } = nonPersistent;
  if (!calendarPickMode) return null;
  if (!currentlyEditingTaskId) return 'draft';
  return editKindOf(tempTask);
}
