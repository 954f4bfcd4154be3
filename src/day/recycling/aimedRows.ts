import type { RefObject } from 'react';
import { isAllClear } from '../../daylist/allClear';
import type { DayRow } from '../../daylist/dayRow';
import { AIMED_BEFORE_MS } from '../../daylist/stoodPlaces';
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

/** Remembers for a moment where rows stood before they moved: a finger that comes down there had set out before. */
export function createAimedRows(drawn: RefObject<readonly DayRow[]>) {
  let stood: Tops = new Map();
  let until = 0;
  const remember = (tops: Tops) => {
    stood = tops;
    until = Date.now() + AIMED_BEFORE_MS;
  };
  return {
    /** Completed rows are about to fold, or to go home. */
    beforeFold: (state: VisualState) => remember(topsOf(drawn.current, state)),
    /** Others are drawn in the place of these rows. Those that have only left their fold behind have not moved now. */
    onRows(before: readonly DayRow[], after: readonly DayRow[], state: VisualState) {
      const [tops, now] = [topsOf(before, state), topsOf(after, { offsets: new Map(), folding: new Set() })];
      if ([...tops].some(([id, top]) => now.get(id) !== top)) remember(tops);
    },
    at(y: number): { id: string; top: number } | null {
      if (Date.now() > until) return null;
      for (const [id, top] of stood) if (top <= y && y < top + ROW_HEIGHT) return { id, top };
      return null;
    },
  };
}
