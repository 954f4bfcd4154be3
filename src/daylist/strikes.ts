import { foldHoldMs } from './rowMetrics';

/** How long a row keeps its place after it was completed or reopened. */
const EXIT_HOLD_MS = foldHoldMs();

const NO_IDS: ReadonlySet<string> = new Set();

/**
 * Tasks that have just been completed or reopened. No row moves until the strike-through of the last one is drawn, so
 * that the user can tick several rows one after the other.
 */
export class Strikes {
  ids = NO_IDS;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * `onDrawn` is called once the last strike-through is drawn. It gets the ids of all tasks that have waited for that.
   */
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
