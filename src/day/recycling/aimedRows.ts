import type { RefObject } from 'react';
import { isAllClear } from '../../daylist/allClear';
import type { DayRow } from '../../daylist/dayRow';
import { StoodPlaces } from '../../daylist/stoodPlaces';
import { ROW_HEIGHT } from '../../ui/uiConstants';
import type { VisualState } from './exitTargets';

type Tops = ReadonlyMap<string, number>;

/** Where the rows stand that are there to stay, by id. */
function topsOf(rows: readonly DayRow[], { offsets, folding }: VisualState): Tops {
  const staying = rows.flatMap(
    (row, slot): Array<[string, number]> =>
      isAllClear(row) || folding.has(row.id) ? [] : [[row.id, slot * ROW_HEIGHT + (offsets.get(row.id) ?? 0)]],
  );
  return new Map(staying);
}

export type AimedRows = ReturnType<typeof createAimedRows>;

/** Remembers for a moment where rows stood before they moved. */
export function createAimedRows(drawn: RefObject<readonly DayRow[]>) {
  const stood = new StoodPlaces();
  return {
    /** Rows are about to fold, to go home or to close a gap. */
    beforeFold: (state: VisualState) => stood.remember(topsOf(drawn.current, state)),
    /** Other rows take the place of these. Those that only trade the offset of a fold for a new slot have not moved. */
    onRows(before: readonly DayRow[], after: readonly DayRow[], state: VisualState) {
      const [tops, now] = [topsOf(before, state), topsOf(after, { offsets: new Map(), folding: new Set() })];
      if ([...tops].some(([id, top]) => now.get(id) !== top)) stood.remember(tops);
    },
    at: (y: number) => stood.at(y),
  };
}
