import { type RefObject, useEffect, useInsertionEffect, useLayoutEffect, useState } from 'react';
import { leavingRowsOnScreen, setSyncLeave } from '../../daylist/rowArrivals';
import { FOLD_GAP_MS, LEAVE_FADE_MS } from '../../daylist/rowMetrics';
import { setListHeight } from '../../daylist/rowMotion';
import { scrollAlong } from '../../daylist/scrollAlong';
import { Strikes } from '../../daylist/strikes';
import { device } from '../../platform/device';
import type { Surface } from '../../platform/listSurface';
import { drawLater } from '../../ui/drawingTurns';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../../ui/uiConstants';
import { viewKeyOf } from '../bodyMotion';
import { sameRowOrder } from '../dayRows';
import type { useDayListPage } from '../useDayListPage';
import type { CellPlaces } from './cellPlaces';
import { afterLeave, type Drawing, heldDrawing, NOTHING_DRAWN, nextDrawing } from './drawnRows';

type Page = ReturnType<typeof useDayListPage>;

const NO_IDS: ReadonlySet<string> = new Set();

/** What the list has drawn last, and why it lags behind its page. */
function createLag(places: CellPlaces, surface: RefObject<Surface | null>, redraw: () => void) {
  let leaveTimer: ReturnType<typeof setTimeout> | undefined;
  const setHeight = ({ standing, leaving, travel }: Drawing) => {
    const closes = leaving.size > 0 || travel === 'close';
    setListHeight(places, standing.length * ROW_HEIGHT, closes && !device().accessibility.reducesMotion());
  };
  const lag = {
    drawing: NOTHING_DRAWN,
    /** Tasks whose strike has been drawn since. */
    released: NO_IDS,
    strikes: new Strikes((ids) => {
      lag.released = ids;
      redraw();
    }),
    endLeave() {
      clearTimeout(leaveTimer);
      lag.drawing = afterLeave(lag.drawing);
      places.endLeave();
      redraw();
    },
    /** Before its cells are there: the page has to reach as far as it may be scrolled. */
    prepare(drawing: Drawing) {
      const { standing } = lag.drawing;
      if (places.isHeld() || drawing.standing === standing) return;
      places.travel = drawing.travel;
      if (drawing.travel !== 'still') places.rememberPlaces(drawing.standing.map(({ id }) => id));
      if (drawing.standing.length > standing.length) setHeight(drawing);
    },
    /** Its cells are there, but have yet to be seen. */
    follow(drawing: Drawing) {
      const last = lag.drawing;
      lag.drawing = drawing;
      if (places.isHeld()) return;
      lag.released = NO_IDS;
      places.travel = 'still';
      const isArrival = drawing.travel === 'settle' && drawing.standing !== last.standing;
      if (isArrival) places.scrolledBy(scrollAlong(surface.current, FILTERS_HEIGHT, last.standing, drawing.standing));
      if (drawing.standing.length < last.standing.length) setHeight(drawing);
      places.enter(drawing.entering, drawing.entrance);
      if ([...drawing.leaving.keys()].join() === [...last.leaving.keys()].join()) return;
      places.closeUp(
        drawing.standing.map(({ id }) => id),
        drawing.leaving,
      );
      clearTimeout(leaveTimer);
      leaveTimer = setTimeout(lag.endLeave, FOLD_GAP_MS);
    },
    close() {
      lag.strikes.end();
      if (lag.drawing.leaving.size) lag.endLeave();
    },
  };
  return lag;
}

/** Fades the rows out that a sync is about to take away. */
function useSyncLeave(
  { page, latestScrollOffsetRef, containerHeight }: Page,
  places: CellPlaces,
  lag: { drawing: Drawing },
) {
  const { isActive } = page;
  useEffect(() => {
    if (!isActive) return;
    return setSyncLeave({
      fade(removed) {
        if (places.isMoving()) return null;
        const ids = leavingRowsOnScreen({
          ...{ rows: lag.drawing.rows, removed, rowHeight: ROW_HEIGHT, headerOffset: FILTERS_HEIGHT },
          ...{ offset: latestScrollOffsetRef.current, viewport: containerHeight.get() },
        });
        places.fadeOut(ids);
        return ids.length ? { ids, ms: LEAVE_FADE_MS } : null;
      },
      unfade: (ids) => places.showAgain(ids),
    });
  }, [isActive, places, lag, latestScrollOffsetRef, containerHeight]);
}

/** The page's rows as its list draws them: while some are struck, held or on their way out, it lags behind. */
export function useDrawnRows(page: Page, places: CellPlaces, surface: RefObject<Surface | null>) {
  'use no memo';
  const { shownRows: rows, listFilteredTasks: records, hidesCompleted, completedRevealed } = page;
  const [drawings, setDrawings] = useState(0);
  const [lag] = useState(() => createLag(places, surface, () => setDrawings((count) => count + 1)));
  const revealed = hidesCompleted && completedRevealed;
  const frame = { rows, records, revealed, viewKey: viewKeyOf(page), isActive: page.page.isActive };
  const drawing = places.isHeld()
    ? heldDrawing(lag.drawing, frame)
    : nextDrawing(lag.drawing, frame, lag.strikes.ids, lag.released);

  useInsertionEffect(() => lag.prepare(drawing));
  useLayoutEffect(() => lag.follow(drawing));
  // biome-ignore lint/correctness/useExhaustiveDependencies: What was stored is drawn by now, also when it changed nothing.
  useLayoutEffect(() => {
    if (!lag.drawing.leaving.size) places.settle();
  }, [drawings, places, lag]);
  useEffect(() => lag.close, [lag]);
  useSyncLeave(page, places, lag);

  /** After the page, which draws in a later frame than the touch was answered in. */
  const [drawSoon] = useState(() => () => drawLater('list', () => setDrawings((count) => count + 1)));
  /** The rows are not where the page has them. */
  const [rowsAway] = useState(() => () => {
    const { rows: drawn, frame: shown } = lag.drawing;
    return places.isMoving() || !sameRowOrder(drawn, shown?.rows ?? []);
  });
  return { drawing, strikes: lag.strikes, drawSoon, rowsAway };
}
