import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { findItemRow, type ItemRow } from '../../daylist/dayRow';
import { getState } from '../../store/access';
import type { ListDrag } from './useListDrag';

/** A removal whose motion is held up goes through after this time. */
const REMOVAL_WATCHDOG_MS = 2000;

/** A deleted row on its way out of the page. */
export interface RowRemoval {
  id: string;
  /** The rows below have been told to close its gap. */
  closing: boolean;
  /** The store knows. */
  committed: boolean;
  watchdog: ReturnType<typeof setTimeout>;
}

interface RemovalInputs {
  removal: RefObject<RowRemoval | null>;
  drag: RefObject<ListDrag | null>;
  currentlyEditingTaskId: string | null;
  commitRowDelete(row: ItemRow): void;
  /** Told while the rows still stand where the list has drawn them. */
  beforeClose(): void;
}

/** The one removal of a page that may be under way. Its row is deleted when the motion is done, or when the page goes. */
export function useRowRemovals(inputs: RemovalInputs) {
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
      // A sync or midnight may have taken it to another day meanwhile.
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
      /** False when another row is just being removed: this one then goes without a motion. */
      begin({ id }: { id: string }): boolean {
        if (removal.current) return false;
        const watchdog = setTimeout(() => drag.current?.forceRemoval(id), REMOVAL_WATCHDOG_MS);
        removal.current = { id, closing: false, committed: false, watchdog };
        drag.current?.beginRemoval(id);
        // Nothing moves under an edit: only when that has ended the gap closes.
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
