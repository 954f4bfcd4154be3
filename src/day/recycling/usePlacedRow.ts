import { useLayoutEffect, useState } from 'react';
import type { LiveStyle } from '../../daylist/LiveView';
import { type CellPlaces, createRowView, rowViewStyle } from './cellPlaces';

/** Lets a row be moved from its cell, in the slot `index`. */
export function usePlacedRow(places: CellPlaces, id: string, index: number, draggable = false) {
  const [{ view, live }] = useState(() => {
    const created = createRowView();
    return { view: created, live: rowViewStyle(created) as LiveStyle };
  });
  useLayoutEffect(() => {
    view.draggable = draggable;
  }, [view, draggable]);
  useLayoutEffect(() => places.put(view, id, index), [places, view, id, index]);
  useLayoutEffect(() => () => places.remove(view), [places, view]);
  return { motion: view.motion, live };
}
