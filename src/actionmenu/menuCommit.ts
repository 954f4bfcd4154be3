import type { CommittedRef } from '../composer/actionHandlers';
import { showMovedTask } from '../daylist/movedTask';
import { bringBackEdited, changeTask, editedTask } from '../store/editedRow';
import { setItem } from '../store/sessionSlice';
import type { TolvoStore } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import { type MenuOpenings, reminderOf } from './menuState';

interface Host {
  store: TolvoStore;
  openings: MenuOpenings;
  committedRef: CommittedRef;
  closeAndRefocus(): void;
}

/** Saves the changes made in the sheet: those of an edited task now, those of a draft when it becomes a task. */
export function commitMenu({ store, openings, committedRef, closeAndRefocus }: Host): void {
  hapticImpact('light');
  const item = store.getState().nonPersistent.tempTask;
  if (!item.type) return;
  if (item.type === 'draft') store.dispatch(setItem({ dayBeforePreset: null }));
  if (item.gone && item.time !== item.gone.time) bringBackEdited(store);
  const task = editedTask(store.getState());
  const editBaseline = openings.editBaseline();
  const reminder = reminderOf(item);
  // A task that has followed its reminder to another day gets a toast with which the user can undo the move.
  if (task && changeTask(store, task.id, reminder) && editBaseline?.dateString && item.dateString) {
    const from = { ...editBaseline, dateString: editBaseline.dateString };
    const to = { dateString: item.dateString, ...reminder };
    if (from.dateString !== to.dateString) showMovedTask(store, task.id, { from, to });
  }
  committedRef.current = true;
  closeAndRefocus();
}
