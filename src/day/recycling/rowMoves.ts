import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import type { DayRow } from '../../daylist/dayRow';
import { leavingRowsOnScreen, setSyncLeave } from '../../daylist/rowArrivals';
import { LEAVE_FADE_MS } from '../../daylist/rowMetrics';
import { drawLater } from '../../ui/drawingTurns';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../../ui/uiConstants';
import type { useDayListPage } from '../useDayListPage';
import type { CellPlaces } from './cellPlaces';
import type { ExitController } from './completedExit';
import { type RowRemoval, useRowRemovals } from './rowRemovals';

interface MoveInputs {
  page: ReturnType<typeof useDayListPage>;
  /** The rows in their cells. */
  drawn: RefObject<readonly DayRow[]>;
  places: CellPlaces;
  exit: ExitController;
  removal: RefObject<RowRemoval | null>;
}

/** Joins what the user drags or deletes, and what a sync takes away, with the page that draws the rows. */
export function useRowMoves({ page, drawn, places, exit, removal }: MoveInputs) {
  const { currentlyEditingTaskId, commitRowDelete, latestScrollOffsetRef, containerHeight } = page;
  const { isActive } = page.page;
  const [drawings, setDrawings] = useState(0);
  /** After the page, which draws in a later frame than the touch was answered in. */
  const [drawSoon] = useState(() => () => drawLater('list', () => setDrawings((count) => count + 1)));
  const removals = useRowRemovals({ removal, places, exit, currentlyEditingTaskId, commitRowDelete, drawSoon });

  // biome-ignore lint/correctness/useExhaustiveDependencies: What was stored is drawn by now, also when it changed nothing.
  useLayoutEffect(() => {
    const removed = removal.current;
    if (removed?.committed) {
      removal.current = null;
      places.showAgain([removed.id]);
    }
    places.settle();
  }, [drawings, places, removal]);

  const [isBusy] = useState(() => () => !!removal.current || places.isMoving());
  useEffect(() => {
    if (!isActive) return;
    return setSyncLeave({
      fade(removed) {
        if (isBusy() || exit.isMoving()) return null;
        const ids = leavingRowsOnScreen({
          ...{ rows: drawn.current, removed, rowHeight: ROW_HEIGHT, headerOffset: FILTERS_HEIGHT },
          ...{ offset: latestScrollOffsetRef.current, viewport: containerHeight.get() },
        });
        places.fadeOut(ids);
        return ids.length ? { ids, ms: LEAVE_FADE_MS } : null;
      },
      unfade: (ids) => places.showAgain(ids),
    });
  }, [isActive, places, isBusy, exit, drawn, latestScrollOffsetRef, containerHeight]);

  return { isBusy, drawSoon, beginRemoval: removals.begin };
}
