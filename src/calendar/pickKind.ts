import type { TextKey } from '../i18n/i18n';
import type { RootState } from '../store/state';

export type PickKind = 'task' | 'note' | 'draft';

export const PICK_HINT_KEYS: Record<PickKind, TextKey> = {
  task: 'calendarHeader.pickHintTask',
  note: 'calendarHeader.pickHintNote',
  draft: 'calendarHeader.pickHintDraft',
};

/** What the day tapped in the calendar will get; null while no day is being picked. */
export function selectPickKind({ nonPersistent }: Pick<RootState, 'nonPersistent'>): PickKind | null {
  const { calendarPickMode, currentlyEditingTaskId, tempTask } = nonPersistent;
  if (!calendarPickMode) return null;
  if (!currentlyEditingTaskId) return 'draft';
  // Bookmarks stay on their day.
  if (tempTask._kind === 'bookmark') return null;
  return tempTask._kind === 'note' ? 'note' : 'task';
}
