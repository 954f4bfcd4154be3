import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { rowKind } from '../../daylist/dayListModel';
import { type DayRow, findItemRow } from '../../daylist/dayRow';
import { COMPLETED_TOGGLE_ID } from '../../daylist/hideCompleted';
import { createListFingers, type ListFingers } from '../../daylist/listFingers';
import { hidePress, type PressFeedback, showPress } from '../../daylist/pressFeedback';
import { createRowDrag } from '../../daylist/rowDrag';
import { openChip } from '../../daylist/rowInputs';
import { rowPartFromId } from '../../daylist/rowParts';
import type { Strikes } from '../../daylist/strikes';
import { findLinks } from '../../daylist/textLinks';
import { rowAround, touchedPart } from '../../daylist/touchedParts';
import { unseenRowTouched } from '../../notifications/unseenVisits';
import type { Surface, SurfaceHandlers, SurfaceTouch, TouchedPart } from '../../platform/listSurface';
import { getState } from '../../store/access';
import refs from '../../store/refManager';
import { answerTouch, drawLater } from '../../ui/drawingTurns';
import { FILTERS_HEIGHT } from '../../ui/uiConstants';
import { storeDrop } from '../bodyMotion';
import type { TapRegion } from '../dayPageRecord';
import type { useDayListPage } from '../useDayListPage';
import type { AskedCompletions } from './askedCompletions';
import type { CellPlaces } from './cellPlaces';
import { touchedRegion } from './touchedRegion';

interface TouchInputs {
  page: ReturnType<typeof useDayListPage>;
  /** The rows as the list draws them. */
  drawn: RefObject<readonly DayRow[]>;
  places: CellPlaces;
  surface: RefObject<Surface | null>;
  asked: AskedCompletions;
  strikes: Strikes;
  feedback: PressFeedback;
  /** Has the page drawn what was done to its rows. */
  drawSoon(): void;
}

interface TouchedRow {
  id: string;
  row: DayRow;
  /** Where it is, or was when the finger set out. */
  top: number;
  region: 'checkbox' | 'label' | 'surface';
  /** It has left the finger's place a moment ago: what lies there by now is another row's. */
  hasMoved: boolean;
}

function createListTouches(read: () => TouchInputs) {
  function rowAt({ x, y }: Pick<SurfaceTouch, 'x' | 'y'>): TouchedRow | null {
    const { drawn, places } = read();
    const touched = places.rowAt(y);
    const row = touched && drawn.current.find(({ id }) => id === touched.id);
    if (!row) return null;
    return {
      ...touched,
      row,
      region: touchedRegion(row, x, y - touched.top, refs.bookmarkLabelSizes[row.id]?.current),
    };
  }

  /** What it does to a task shows at once, and on the page a little later. */
  function handleRowTap(id: string, region: TouchedRow['region'], parts: TouchedPart[]): void {
    const { page, asked, strikes } = read();
    if (id === COMPLETED_TOGGLE_ID) {
      page.toggleCompletedReveal();
      return;
    }
    const row = findItemRow(getState(), id);
    if (!row) return;
    const { chip, region: part, linkIndex } = touchedPart(id, parts);
    if (chip) {
      openChip(id, chip, page.theme.colors.background);
      return;
    }
    const answer = () =>
      page.answerRowTap(row, region as TapRegion, (tapped) =>
        part === 'link' && tapped._kind === 'task' ? (findLinks(tapped.text)?.[linkIndex] ?? null) : null,
      );
    answerTouch(answer);
    const completed = findItemRow(getState(), id)?.completed;
    if (row._kind !== 'task' || completed === undefined || completed === row.completed) return;
    strikes.add(id);
    drawLater('list', asked.ask(id, completed));
  }

  function handleRowLongPress(id: string): void {
    const row = findItemRow(getState(), id);
    if (row) read().page.answerRowLongPress(row);
  }

  const drag = createRowDrag(
    read().places,
    () => read().surface.current,
    () => ({ topInset: FILTERS_HEIGHT, bottomInset: read().page.bottomChromeHeight }),
  );
  const abandonDrag = () => {
    drag.abandon();
    read().drawSoon();
  };

  const fingers = createListFingers<TouchedRow>({
    surface: () => read().surface.current,
    rowAt,
    showPress: ({ row, top }) => showPress(read().feedback, rowKind(row), top),
    hidePress: () => hidePress(read().feedback),
    grab: ({ row: { id } }) => read().page.sortMode === 'manual' && read().places.canLift(id),
    lift({ row: { id }, start }) {
      const isLifted = drag.begin(id, start);
      if (isLifted) unseenRowTouched(id);
      return isLifted;
    },
    dragTo: drag.move,
    drop() {
      const { page, drawSoon } = read();
      const drop = drag.end();
      if (drop) answerTouch(() => storeDrop(page, drop.order, drop.movedId));
      drawSoon();
    },
    abandonDrag,
    canBeHeld: ({ row }) => rowKind(row) !== 'toggle',
    tap: ({ row: { id, region, hasMoved }, parts }) => handleRowTap(id, region, hasMoved ? [] : parts),
    hold: ({ row: { id } }) => handleRowLongPress(id),
  });

  const isShown = (id: string | undefined): id is string => !!id && read().drawn.current.some((row) => row.id === id);
  const touches: SurfaceHandlers & Pick<ListFingers, 'cancel'> = {
    ...fingers,
    onScroll: drag.remeasure,
    onActivate(parts) {
      const id = rowAround(parts);
      if (!isShown(id)) return;
      const part = rowPartFromId(parts[0]?.id ?? '')?.part;
      const region = part === 'check' ? 'checkbox' : part === 'label' ? 'label' : 'surface';
      handleRowTap(id, region, parts.slice(0, 1));
    },
    onActivateHeld(parts) {
      const id = rowAround(parts);
      if (isShown(id) && id !== COMPLETED_TOGGLE_ID) handleRowLongPress(id);
    },
  };
  return touches;
}

/** Fingers, keys and screen readers on the rows of a page. */
export function useListTouches(inputs: TouchInputs) {
  const latest = useRef(inputs);
  useLayoutEffect(() => {
    latest.current = inputs;
  });
  const [touches] = useState(() => createListTouches(() => latest.current));
  return touches;
}
