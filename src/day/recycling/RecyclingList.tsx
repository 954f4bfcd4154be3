import {
  type ComponentType,
  Fragment,
  memo,
  type ReactNode,
  type RefObject,
  useInsertionEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { makeMutable, withTiming } from 'react-native-reanimated';
import type { DayRow } from '../../daylist/dayRow';
import { LiveView } from '../../daylist/LiveView';
import type { ListFingers } from '../../daylist/listFingers';
import { COLLAPSE_TIMING } from '../../daylist/rowMotion';
import type { RowRange } from '../../daylist/rowWindow';
import { extraStyle } from '../../daylist/styleExtras';
import { useRowWindow } from '../../daylist/useRowWindow';
import { device } from '../../platform/device';
import type { Surface, SurfaceHandlers } from '../../platform/listSurface';
import { ROW_HEIGHT } from '../../ui/uiConstants';
import { ScrollHoldAnchor } from './ArrivalScrollView';
import { cellsFor, type RecycledCell } from './recycledCells';
import type { ListCellProps } from './SortableCell';

interface RowDrawing {
  CellRendererComponent: ComponentType<ListCellProps>;
  /** A new function re-renders every row. */
  renderItem(row: { item: DayRow; index: number }): ReactNode;
  /** Any value: when it changes, every row re-renders, as with a new `renderItem`. */
  extraData?: unknown;
}

interface RecyclingListProps extends RowDrawing {
  /** Scrolls the list. Null while the list is not mounted. */
  surface: RefObject<Surface | null>;
  data: readonly DayRow[];
  /** The total height of all rows. */
  height: number;
  keyExtractor(row: DayRow): string;
  /** Cells are recycled only between rows of the same type. */
  getItemType(row: DayRow): string;
  /** Whether the pager shows this list's page. */
  active: boolean;
  touches: SurfaceHandlers & Pick<ListFingers, 'cancel'>;
  /** The id of the row being dragged. This row and the one with the focus stay mounted even when out of view. */
  heldId(): string | null;
  onVisibleRange(range: RowRange): void;
  /** Drawn over the rows. */
  children?: ReactNode;
}

interface RowInCellProps extends RowDrawing {
  item: DayRow;
  index: number;
  id: string;
  /** Id of the row that has the focus. */
  focusedId: RefObject<string | null>;
}

const RowInCell = memo(function RowInCell(props: RowInCellProps) {
  const { CellRendererComponent: Cell, renderItem, item, index, id, focusedId } = props;
  return (
    <Cell
      index={index}
      style={[styles.cell, { top: index * ROW_HEIGHT }]}
      onFocus={() => {
        focusedId.current = id;
      }}
      onBlur={() => {
        focusedId.current = null;
      }}
    >
      <Fragment key={id}>{renderItem({ item, index })}</Fragment>
    </Cell>
  );
});

/** The rows to mount: those near the view, and those in `heldIds`. Others are left out, as a day may have hundreds. */
function drawnRows(list: RecyclingListProps, { first, last }: RowRange, heldIds: ReadonlyArray<string | null>) {
  const { data, keyExtractor, getItemType } = list;
  const indices = data.slice(Math.max(0, first), last + 1).map((_, place) => Math.max(0, first) + place);
  for (const id of new Set(heldIds)) {
    const index = id === null ? -1 : data.findIndex((row) => keyExtractor(row) === id);
    if (index >= 0 && (index < first || index > last)) indices.push(index);
  }
  return indices
    .sort((a, b) => a - b)
    .map((index) => ({ item: data[index], index, id: keyExtractor(data[index]), kind: getItemType(data[index]) }));
}

/**
 * The rows of a day, in cells that are recycled as the page scrolls. When the last rows are removed, the list shrinks
 * in an animation: otherwise the browser would make the page jump.
 */
export const RecyclingList = memo(function RecyclingList(props: RecyclingListProps) {
  'use no memo';
  const { surface, height, active, touches, children } = props;
  const { CellRendererComponent, renderItem, extraData } = props;
  const looks = { CellRendererComponent, renderItem, extraData };
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  const view = useRef<View>(null);
  const [list] = useState(() => ({
    scroll: () => surface.current?.scroll() ?? null,
    rowCount: () => latest.current.data.length,
    surface: () => surface.current,
  }));
  const [drawnRange, followScroll] = useRowWindow(list, active, (range) => latest.current.onVisibleRange(range));

  const heightSV = useMemo(() => makeMutable(0), []);
  const frame = useMemo(() => ({ follows: [heightSV], now: () => ({ height: heightSV.get() }) }), [heightSV]);
  // An insertion effect, as it runs before layout effects: they scroll the page when rows are added, and need the
  // list's new height for that.
  useInsertionEffect(() => {
    if (height > heightSV.get()) heightSV.set(height);
  }, [height, heightSV]);
  useLayoutEffect(() => {
    const missing = heightSV.get() - height;
    if (missing <= 0) return;
    const scroll = latest.current.active ? list.scroll() : null;
    const isBeyond = !!scroll && scroll.offset > Math.max(0, scroll.range - missing);
    heightSV.set(isBeyond ? withTiming(height, COLLAPSE_TIMING) : height);
  }, [height, heightSV, list]);

  useLayoutEffect(() => {
    if (!view.current) return;
    const onScroll = () => {
      latest.current.touches.onScroll();
      followScroll();
    };
    const { onDown, onMove, onUp, onCancel, onActivate, onActivateHeld } = touches;
    const handlers = { onDown, onMove, onUp, onCancel, onActivate, onActivateHeld, onScroll };
    const attached = device().listSurfaces?.attach(view.current, handlers) ?? null;
    surface.current = attached;
    return () => {
      touches.cancel();
      attached?.remove();
      surface.current = null;
    };
  }, [surface, touches, followScroll]);

  const lastCells = useRef<readonly RecycledCell[]>([]);
  const lastKey = useRef(0);
  const focusedId = useRef<string | null>(null);
  const drawn = drawnRows(props, drawnRange, [focusedId.current, props.heldId()]);
  const cells = cellsFor(lastCells.current, drawn, () => ++lastKey.current);
  useLayoutEffect(() => {
    lastCells.current = cells;
  });
  return (
    <LiveView live={frame}>
      <ScrollHoldAnchor surface={list.surface} />
      <View ref={view} role="list" style={styles.list}>
        {drawn.map(({ item, index, id }, place) => (
          <RowInCell {...looks} key={cells[place].key} item={item} index={index} id={id} focusedId={focusedId} />
        ))}
        {children}
      </View>
    </LiveView>
  );
});

const styles = StyleSheet.create({
  cell: { position: 'absolute', left: 0, right: 0 },
  /** CSS containment: moving rows cause no layout outside the list. */
  list: { flex: 1, userSelect: 'none', ...extraStyle({ contain: 'layout size' }) },
});
