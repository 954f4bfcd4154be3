import { ROW_HEIGHT } from '../ui/uiConstants';

/** Reaction time: a touch this soon after rows moved was aimed before they did. A gap takes as long to close. */
const AIMED_BEFORE_MS = 300;

interface Place {
  top: number;
  until: number;
  isTouched?: boolean;
}

/** Where rows were before they moved or left, for touches that were aimed at them there. */
export class StoodPlaces {
  private places = new Map<string, Place>();

  remember(tops: ReadonlyMap<string, number>): void {
    const until = Date.now() + AIMED_BEFORE_MS;
    this.places = new Map([...tops].map(([id, top]) => [id, { top, until }]));
  }

  forget(): void {
    this.places.clear();
  }

  /** To be asked once for each touch. */
  at(y: number): { id: string; top: number } | null {
    const now = Date.now();
    for (const [id, place] of this.places) {
      const { top, until, isTouched } = place;
      if (now >= until || y < top || y >= top + ROW_HEIGHT) continue;
      // The second of two quick taps is for the same row, even if the time runs out between them.
      if (!isTouched) this.places.set(id, { top, until: now + AIMED_BEFORE_MS, isTouched: true });
      return { id, top };
    }
    return null;
  }
}
