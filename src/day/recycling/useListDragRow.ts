import { useLayoutEffect, useState } from 'react';
import { makeMutable } from 'react-native-reanimated';
import type { LiveStyle } from '../../daylist/LiveView';
import type { DragRowEntry, DragRowMotion } from './cellPositions';
import type { RowRegistry } from './dragState';

export interface ListDragRowInputs extends Pick<DragRowEntry, 'id' | 'pinned' | 'draggable'> {
  /** The slot at which the list renders the row now. */
  index: number;
  dims?: boolean;
  rowRegistry: RowRegistry;
}

/** Sets no transform at rest, as it would give every row a compositor layer. */
function rowStyle({ dragY, lifted, shown }: DragRowMotion): ReturnType<LiveStyle['now']> {
  'worklet';
  const y = dragY.get();
  return { opacity: lifted.get() ? 0 : shown.get(), transform: y ? [{ translateY: y }] : [] };
}

let lastKey = 0;

function createRowView() {
  const motion: DragRowMotion = { dragY: makeMutable(0), lifted: makeMutable(0), shown: makeMutable(1) };
  const style: LiveStyle = { follows: Object.values(motion), now: () => rowStyle(motion) };
  return { key: ++lastKey, motion, style };
}

/** Lets a row take part in the drag of its list, and gives the style that moves, hides and fades its view. */
export function useListDragRow(row: ListDragRowInputs): LiveStyle {
  const { id, index: home, pinned, draggable, dims = true, rowRegistry } = row;
  const [{ key, motion, style }] = useState(createRowView);
  useLayoutEffect(() => () => rowRegistry.remove(key), [rowRegistry, key]);
  useLayoutEffect(
    () => rowRegistry.add({ key, id, home, pinned, draggable, dims, ...motion }),
    [rowRegistry, key, id, home, pinned, draggable, dims, motion],
  );
  return style;
}
