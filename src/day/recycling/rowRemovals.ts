import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { findItemRow, type ItemRow } from '../../daylist/dayRow';
import { FOLD_GAP_MS } from '../../daylist/rowMetrics';
import { device } from '../../platform/device';
import { getState } from '../../store/access';
import { answerTouch } from '../../ui/drawingTurns';
import type { CellPlaces } from './cellPlaces';
import type { ExitController } from './completedExit';

/** An edit that goes on longer than this holds up no removal. */
const EDIT_WAIT_MS = 2000;

/** A deleted row on its way out of the page. */
export interface RowRemoval {
  id: string;
  /** The rows below have been told to close its gap. */
  closing: boolean;
  /** The store knows. */
  committed: boolean;
  timer?: ReturnType<typeof setTimeout>;
}

interface RemovalInputs {
  removal: RefObject<RowRemoval | null>;
  places: CellPlaces;
  exit: Pick<ExitController, 'isMoving'>;
  currentlyEditingTaskId: string | null;
  commitRowDelete(row: ItemRow): void;
  /** Has the page drawn without the row. */
  drawSoon(): void;
}

/**
 * The one removal of a page that may be under way: the row fades, those below close its gap, and then it is deleted, or when
 * the page goes.
 */
export function useRowRemovals(inputs: RemovalInputs) {
  const latest = useRef(inputs);
  useLayoutEffect(() => {
    latest.current = inputs;
  });
  const { removal, places, currentlyEditingTaskId } = inputs;
  const [removals] = useState(() => {
    const commit = () => {
      const pending = removal.current;
      if (!pending || pending.committed) return;
      pending.committed = true;
      clearTimeout(pending.timer);
      // A sync or midnight may have taken it to another day meanwhile.
      const row = findItemRow(getState(), pending.id);
      if (row) answerTouch(() => latest.current.commitRowDelete(row));
      latest.current.drawSoon();
    };
    const close = () => {
      const pending = removal.current;
      if (!pending || pending.closing || pending.committed) return;
      pending.closing = true;
      clearTimeout(pending.timer);
      // What is on its way for another reason cannot close the gap as well.
      if (places.isMoving() || latest.current.exit.isMoving()) {
        commit();
        return;
      }
      places.closeUp();
      pending.timer = setTimeout(commit, FOLD_GAP_MS);
    };
    return {
      commit,
      close,
      /** False when another row is just being moved or removed: this one then goes without a motion. */
      begin({ id }: { id: string }): boolean {
        if (removal.current || places.isHeld()) return false;
        removal.current = { id, closing: false, committed: false };
        places.fadeOut([id]);
        // Nothing moves under an edit: only when that has ended the gap closes.
        if (getState().nonPersistent.currentlyEditingTaskId) removal.current.timer = setTimeout(commit, EDIT_WAIT_MS);
        else close();
        return true;
      },
    };
  });

  useEffect(() => {
    if (!currentlyEditingTaskId) removals.close();
  }, [currentlyEditingTaskId, removals]);
  useEffect(() => {
    const leaving = device().lifecycle.onChange((now) => {
      if (now !== 'active') removals.commit();
    });
    return () => {
      leaving.remove();
      removals.commit();
    };
  }, [removals]);
  return removals;
}
