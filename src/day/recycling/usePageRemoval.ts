import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { findItemRow, type ItemRow } from '../../daylist/dayRow';
import { getState } from '../../store/access';
import type { ListDrag } from './useListDrag';

/** A removal whose animation gets stuck is forced after this time. */
const REMOVAL_WATCHDOG_MS = 2000;

/** A deleted row on its way out of the page. */
export interface RowRemoval {
  id: string;
  /** Whether the rows below have begun to close the gap. */
  closing: boolean;
  /** Whether the delete has been dispatched to the store. */
  committed: boolean;
  watchdog: ReturnType<typeof setTimeout>;
}

interface RemovalInputs {
  removal: RefObject<RowRemoval | null>;
  drag: RefObject<ListDrag | null>;
  currentlyEditingTaskId: string | null;
  commitRowDelete(row: ItemRow): void;
  /** Called before the gap closes, while all rows still stand where the list has rendered them. */
  beforeClose(): void;
}

/** Removes one row at a time. The row is deleted when its animation has ended, or when the page goes away. */
export function usePageRemoval(inputs: RemovalInputs) {
  const { removal, drag, currentlyEditingTaskId, commitRowDelete, beforeClose } = inputs;
  const commitDelete = useRef(commitRowDelete);
  useLayoutEffect(() => {
    commitDelete.current = commitRowDelete;
  });
  const [removals] = useState(() => {
    const commit = () => {
      const pending = removal.current;
      if (!pending || pending.committed) return;
      pending.committed = true;
      clearTimeout(pending.watchdog);
      // Looks the row up again, as a sync or midnight may have moved it to another day meanwhile.
      const row = findItemRow(getState(), pending.id);
      if (row) commitDelete.current(row);
    };
    const close = (pending: RowRemoval) => {
      pending.closing = true;
      if (!drag.current?.live.get()) beforeClose();
      drag.current?.closeRemoval(pending.id);
    };
    return {
      commit,
      close,
      /** False while another row is being removed: the caller then deletes this one without animation. */
      begin({ id }: { id: string }): boolean {
        if (removal.current) return false;
        const watchdog = setTimeout(() => drag.current?.forceRemoval(id), REMOVAL_WATCHDOG_MS);
        removal.current = { id, closing: false, committed: false, watchdog };
        drag.current?.beginRemoval(id);
        // No row moves during an edit: the gap closes when the edit has ended.
        if (!getState().nonPersistent.currentlyEditingTaskId) close(removal.current);
        return true;
      },
    };
  });

  useEffect(() => {
    const pending = removal.current;
    if (!currentlyEditingTaskId && pending && !pending.closing) removals.close(pending);
  }, [currentlyEditingTaskId, removal, removals]);
  useEffect(() => removals.commit, [removals]);
  return removals;
}
