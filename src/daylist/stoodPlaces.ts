import { ROW_HEIGHT } from '../ui/uiConstants';

/**
 * Reaction time: for this long after rows have begun to move, touches count for the old places. The move itself takes
 * as long.
 */
const AIMED_BEFORE_MS = 300;

interface Place {
  top: number;
  until: number;
  isTouched?: boolean;
}

/** Remembers where rows were before they moved or left, as a finger may still be aimed at the old place. */
export class StoodPlaces {
  private places = new Map<string, Place>();

  remember(tops: ReadonlyMap<string, number>): void {
    const until = Date.now() + AIMED_BEFORE_MS;
    this.places = new Map([...tops].map(([id, top]) => [id, { top, until }]));
  }

  forget(): void {
    this.places.clear();
  }

  /**
   * Finds the row that stood at `y` before rows moved. Call this only for a touch: a hit keeps the old place valid for
   * longer, so that a second tap finds the same row.
   */
  at(y: number): { id: string; top: number } | null {
    const now = Date.now();
    for (const [id, place] of this.places) {
      const { top, until, isTouched } = place;
      if (now >= until || y < top || y >= top + ROW_HEIGHT) continue;
      // The second of two quick taps is for the same row, so the first tap keeps the old place valid for longer.
      if (!isTouched) this.places.set(id, { top, until: now + AIMED_BEFORE_MS, isTouched: true });
      return { id, top };
    }
    return null;
  }
}
