import { type ComponentType, type ReactNode, useLayoutEffect, useState } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import { makeMutable } from 'react-native-reanimated';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import { enterSlot } from '../../daylist/rowArrivalMotion';
import { arrivalAt, syncArrivalAt } from '../../daylist/rowArrivals';
import { ARRIVAL_RISE } from '../../daylist/rowMetrics';
import { device } from '../../platform/device';
import { PlainView, type PlainViewProps } from '../../ui/Plain';
import { ROW_HEIGHT } from '../../ui/uiConstants';
import { cellArrival, cellSyncArrival, slideIntoSlot } from './cellArrivals';

/** What a list puts around each of its rows. */
export interface ListCellProps extends PlainViewProps {
  index: number;
  children: ReactNode;
  onFocus?(): void;
  onBlur?(): void;
}

/** The top that counts when styles are merged. */
function topOf(style: unknown): number | undefined {
  if (!Array.isArray(style)) {
    const top = (style as ViewStyle | null | undefined)?.top;
    return typeof top === 'number' ? top : undefined;
  }
  for (const part of style.toReversed()) {
    const top = topOf(part);
    if (top !== undefined) return top;
  }
  return undefined;
}

interface Place {
  id: string | undefined;
  top: number | undefined;
}

/** What one cell keeps while it shows one row after the other. */
function createCell(id: string | undefined) {
  const isArriving = !!id && (arrivalAt()?.id === id || !!syncArrivalAt()?.ids.has(id));
  const rise = makeMutable(isArriving && !device().accessibility.reducesMotion() ? ARRIVAL_RISE : 0);
  const fade = makeMutable(isArriving ? 0 : 1);
  const look: LiveStyle = {
    follows: [rise, fade],
    // With a transform, or less than opaque, a resting row would be a layer of its own.
    now: () => ({ opacity: Math.max(0, fade.get()), transform: rise.get() ? [{ translateY: rise.get() }] : [] }),
  };
  const last: Place = { id: undefined, top: undefined };
  let hasArrived = isArriving;
  /** The row that has come in here. */
  let enteredId: string | undefined;

  /** Called for every new place, before it is seen. */
  function arrive({ id, top }: Place, isListMoving: boolean, shift: number): void {
    const place = { prevId: last.id, prevTop: last.top, id, top, listMoving: isListMoving, shift };
    const motion =
      cellArrival({ ...place, arrival: arrivalAt(), rowHeight: ROW_HEIGHT }) ??
      cellSyncArrival({ ...place, synced: syncArrivalAt(), entering: !!id && enteredId === id });
    const reduceMotion = device().accessibility.reducesMotion();
    if (id !== last.id) enteredId = undefined;
    if (motion === 'enter') {
      enteredId = id;
      hasArrived = true;
      enterSlot(rise, fade, reduceMotion);
    } else if (motion === 'slide' && !reduceMotion) {
      hasArrived = true;
      slideIntoSlot(rise, (top ?? 0) - (last.top ?? 0) - shift);
    } else if (id !== last.id && hasArrived) {
      hasArrived = false;
      rise.set(0);
      fade.set(1);
    }
    Object.assign(last, { id, top });
  }
  return { look, arrive };
}

/** What a page is asked for whenever a cell needs it. */
interface CellPage {
  idAt(index: number): string | undefined;
  /** Rows are on their way for another reason. */
  isMoving(): boolean;
  /** By how much the page was scrolled to keep the rows in view in their places. */
  arrivalShift(): number;
}

/** Moves and fades its row as that arrives or makes room for others. */
function SortableCell({ page, index, style, children, ...props }: ListCellProps & { page: CellPage }) {
  'use no memo';
  const id = page.idAt(index);
  const top = topOf(style);
  const [cell] = useState(() => createCell(id));

  useLayoutEffect(() => cell.arrive({ id, top }, page.isMoving(), page.arrivalShift()), [id, top, cell, page]);

  return (
    <PlainView {...props} style={style}>
      <LiveView live={cell.look} style={styles.row}>
        {children}
      </LiveView>
    </PlainView>
  );
}

/** What a list is to put around each row. One cell component serves a page for its whole life. */
export function makeSortableCellRenderer(
  idAt: CellPage['idAt'],
  isMoving: CellPage['isMoving'],
  arrivalShift: CellPage['arrivalShift'],
): ComponentType<ListCellProps> {
  const page: CellPage = { idAt, isMoving, arrivalShift };
  return (cell) => <SortableCell {...cell} page={page} />;
}

const styles = StyleSheet.create({
  row: { position: 'relative' },
});
