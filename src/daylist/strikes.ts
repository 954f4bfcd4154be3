import { foldHoldMs } from './rowMetrics';

/** A struck row keeps its place for so long. */
const EXIT_HOLD_MS = foldHoldMs();

const NO_IDS: ReadonlySet<string> = new Set();

/**
 * Tasks that have just been completed or reopened. Until the strike of the last one is drawn all rows keep their places:
 * whoever ticks one after the other finds each where it was.
 */
export class Strikes {
  ids = NO_IDS;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** `onDrawn` is given all that have waited. */
  constructor(private readonly onDrawn: (ids: ReadonlySet<string>) => void) {}

  add(id: string): void {
    this.ids = new Set([...this.ids, id]);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      const { ids } = this;
      this.end();
      this.onDrawn(ids);
    }, EXIT_HOLD_MS);
  }

  end(): void {
    this.ids = NO_IDS;
    clearTimeout(this.timer);
  }
}
