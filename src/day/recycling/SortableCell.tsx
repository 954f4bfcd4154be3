import { type ComponentType, type ReactNode, useLayoutEffect, useState } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import { makeMutable } from 'react-native-reanimated';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import { enterSlot } from '../../daylist/rowArrivalMotion';
import { arrivalAt, syncArrivalAt } from '../../daylist/rowArrivals';
import { ARRIVAL_RISE } from '../../daylist/rowMetrics';
import { exitCellStyle } from '../../daylist/rowMotion';
import { ZoneRule } from '../../daylist/ZoneRule';
import { device } from '../../platform/device';
import { PlainView, type PlainViewProps } from '../../ui/Plain';
import { ROW_HEIGHT } from '../../ui/uiConstants';
import { cellArrival, cellSyncArrival, slideIntoSlot, withArrivalFade } from './cellArrivals';
import type { ExitCell, ExitController } from './completedExit';

/** The props of the cell that a list wraps around each row. */
export interface ListCellProps extends PlainViewProps {
  index: number;
  children: ReactNode;
  onFocus?(): void;
  onBlur?(): void;
}

/** The `top` that wins when the styles are merged, which is the last one. */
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

/** A cell's animated values and its last place. The cell keeps them when it is recycled for another row. */
function createCell(id: string | undefined, exit: ExitController | undefined) {
  const isEntering = !!id && !!exit?.entering(id);
  const isArriving = !!id && (arrivalAt()?.id === id || !!syncArrivalAt()?.ids.has(id));
  const start = isEntering ? 1 : 0;
  const leaves: ExitCell = { offsetY: makeMutable(0), exit: makeMutable(start), offset: 0, faded: start };
  const rise = makeMutable(isArriving && !device().accessibility.reducesMotion() ? ARRIVAL_RISE : 0);
  const fade = makeMutable(isArriving ? 0 : 1);
  const look: LiveStyle = {
    follows: [leaves.offsetY, leaves.exit, rise, fade],
    now() {
      const [y, gone, shown] = [leaves.offsetY.get() + rise.get(), leaves.exit.get(), fade.get()];
      // A row at rest gets no transform and full opacity. Otherwise the browser would give it a compositor layer.
      return y || gone || shown < 1 ? withArrivalFade(exitCellStyle(y, gone), shown) : { opacity: 1, transform: [] };
    },
  };
  const last: Place = { id: undefined, top: undefined };
  let hasArrived = isArriving;
  /** Id of the last row whose entrance animation was played in this cell. */
  let enteredId: string | undefined;

  /** Call for each new place of the cell, before it is painted. */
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
  return { leaves, look, arrive, settledTop: undefined as number | undefined };
}

/** What cells read from their page. These are functions, so that each cell gets the current value. */
interface CellPage {
  idAt(index: number): string | undefined;
  /** The index of the last pinned row, which has the dividing line under it; −1 without one. */
  ruleIndex(): number;
  ruleColor(): string;
  exit: ExitController | undefined;
  /** Whether a row is being dragged or deleted. */
  isBusy(): boolean;
  /** How far the page was scrolled, in points, so that visible rows stayed put when rows above them came or went. */
  arrivalShift(): number;
}

/** Moves and fades its row when rows arrive or leave, and draws the dividing line under the last pinned row. */
function SortableCell({ page, index, style, children, ...props }: ListCellProps & { page: CellPage }) {
  'use no memo';
  const { exit } = page;
  const id = page.idAt(index);
  const top = topOf(style);
  const [cell] = useState(() => createCell(id, exit));

  useLayoutEffect(() => (id ? exit?.attach(id, cell.leaves) : undefined), [id, cell, exit]);
  useLayoutEffect(() => {
    cell.arrive({ id, top }, page.isBusy() || !!exit?.isMoving(), page.arrivalShift());
    const before = cell.settledTop;
    cell.settledTop = top;
    if (id && top !== undefined && before !== undefined && before !== top) exit?.settle(id);
  }, [id, top, cell, exit, page]);

  return (
    <PlainView {...props} style={style}>
      <LiveView live={cell.look} style={styles.row}>
        {children}
        {index === page.ruleIndex() && <ZoneRule color={page.ruleColor()} />}
      </LiveView>
    </PlainView>
  );
}

/** Creates the cell component of a page. Call it once only: another component type would remount every row. */
export function makeSortableCellRenderer(
  idAt: CellPage['idAt'],
  ruleIndex: CellPage['ruleIndex'],
  ruleColor: CellPage['ruleColor'],
  exit: CellPage['exit'],
  isBusy: CellPage['isBusy'],
  arrivalShift: CellPage['arrivalShift'],
): ComponentType<ListCellProps> {
  const page: CellPage = { idAt, ruleIndex, ruleColor, exit, isBusy, arrivalShift };
  return (cell) => <SortableCell {...cell} page={page} />;
}

const styles = StyleSheet.create({
  row: { position: 'relative' },
});
