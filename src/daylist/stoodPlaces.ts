import { ROW_HEIGHT } from '../ui/uiConstants';

/** Reaction time: a touch this soon after rows moved was aimed before they did. A gap takes as long to close. */
const AIMED_BEFORE_MS = 300;

type Tops = ReadonlyMap<string, number>;

const NOWHERE: Tops = new Map();

/** Where rows were before they moved or left, for touches that were aimed at them there. */
export class StoodPlaces {
  private tops = NOWHERE;
  private timer: ReturnType<typeof setTimeout> | undefined;

  remember(tops: Tops): void {
    this.forget();
    this.tops = tops;
    this.timer = setTimeout(this.forget, AIMED_BEFORE_MS);
  }

  forget = (): void => {
    this.tops = NOWHERE;
    clearTimeout(this.timer);
  };

  at(y: number): { id: string; top: number } | null {
    for (const [id, top] of this.tops) if (top <= y && y < top + ROW_HEIGHT) return { id, top };
    return null;
  }
}
