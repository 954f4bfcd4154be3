import { indexForOffset, offsetForIndex } from '../../src/actionmenu/wheelGeometry';

/** A mouse's wheel turns by notches; a trackpad sends less than this many points at a time. */
const NOTCH = 50;
const DRAG_SLOP = 4;
/** The rows on each side of the middle that the highest column shows. */
const SIDE_ROWS = 2;

export interface WheelScrollHost {
  rowHeight: number;
  count: number;
  onRowPassed(): void;
  onPick(index: number): void;
}

/** The browser scrolls a column and snaps it to its rows. This tells the user's turning from the app's own. */
export class WheelScroll {
  private host!: WheelScrollHost;
  private column!: HTMLElement;
  private lens: { readonly current: HTMLElement | null } | null = null;
  private turning = false;
  private passed = -1;
  /** The row last reported or shown: it is reported once. */
  private settled = -1;
  /** The rows beside the middle, as a resting column shows them. */
  private sides: Element[] = [];

  /** Where the browser cannot tie the lens to the scrolling, it follows by hand. */
  attach(column: HTMLElement, lens: WheelScroll['lens']): () => void {
    this.column = column;
    this.lens = lens;
    const listening = new AbortController();
    const on = <Name extends keyof HTMLElementEventMap>(
      name: Name,
      run: (event: HTMLElementEventMap[Name]) => void,
      passive = true,
    ) => column.addEventListener(name, run, { signal: listening.signal, passive });
    on('pointerdown', (event) => {
      // A drag on the wheel is the wheel's alone.
      event.stopPropagation();
      if (event.pointerType === 'mouse' && event.button === 0) this.dragByMouse(event);
    });
    on('touchstart', () => {
      this.turning = true;
    });
    on('touchend', () => this.settle());
    on('wheel', (event) => this.turnByNotch(event), false);
    on('scroll', () => this.scrolled());
    on('scrollend', () => {
      this.rest();
      if (!this.turning) return;
      this.settle();
      this.turning = false;
    });
    return () => listening.abort();
  }

  update(host: WheelScrollHost): void {
    const other = this.host && this.host.count !== host.count;
    this.host = host;
    if (other) this.rest(this.settled);
  }

  /** Shows a row that the app names. The one that the user has just turned to comes back this way too, and changes nothing. */
  show(index: number): void {
    if (index === this.settled) return;
    this.settled = index;
    this.passed = index;
    this.turning = false;
    this.column.scrollTo({ top: offsetForIndex(index, this.host.rowHeight), behavior: 'instant' });
    this.rest(index);
  }

  /**
   * Only a turning column has each row follow its way past the middle: rows that are tied to the scrolling are layers of
   * their own, which every motion elsewhere on the page would have to carry along.
   */
  private rest(middle = this.row()): void {
    for (const row of this.sides) row.classList.remove('wheel-side');
    // A blank lies before the first row.
    const rows = [...this.column.children].slice(Math.max(1, middle + 1 - SIDE_ROWS), middle + 2 + SIDE_ROWS);
    this.sides = rows.filter((row) => row !== this.column.children[middle + 1]);
    for (const row of this.sides) row.classList.add('wheel-side');
    delete this.column.dataset.turns;
  }

  private row(): number {
    return indexForOffset(this.column.scrollTop, this.host.rowHeight, this.host.count);
  }

  private scrolled(): void {
    // Read before anything is written: the browser would lay out the page in between.
    const row = this.row();
    if (this.lens?.current) this.lens.current.style.transform = `translateY(${-this.column.scrollTop}px)`;
    // A jump to the row that the app has named is no turn.
    if (!this.turning && row === this.passed) return;
    this.column.dataset.turns = '';
    if (row === this.passed) return;
    this.passed = row;
    if (this.turning) this.host.onRowPassed();
  }

  private settle(row = this.row()): void {
    if (!this.turning || row === this.settled) return;
    this.settled = row;
    this.host.onPick(row);
  }

  private turnTo(row: number): void {
    const { count, rowHeight } = this.host;
    const target = Math.min(count - 1, Math.max(0, row));
    this.turning = true;
    this.column.scrollTo({ top: offsetForIndex(target, rowHeight), behavior: 'smooth' });
    this.settle(target);
  }

  private turnByNotch(event: WheelEvent): void {
    if (!event.deltaMode && Math.abs(event.deltaY) < NOTCH) {
      this.turning = true;
      return;
    }
    event.preventDefault();
    this.turnTo((this.turning ? this.settled : this.row()) + Math.sign(event.deltaY));
  }

  private dragByMouse({ pointerId, clientY: from }: PointerEvent): void {
    const { column } = this;
    const start = column.scrollTop;
    const done = new AbortController();
    let dragged = false;
    column.setPointerCapture(pointerId);
    column.addEventListener(
      'pointermove',
      ({ clientY }) => {
        dragged ||= Math.abs(clientY - from) > DRAG_SLOP;
        if (!dragged) return;
        this.turning = true;
        column.style.scrollSnapType = 'none';
        column.scrollTop = start + from - clientY;
      },
      { signal: done.signal },
    );
    const release = () => {
      done.abort();
      if (!dragged) {
        // A click on a row beside the middle brings it there.
        const { top, height } = column.getBoundingClientRect();
        this.turnTo(this.row() + Math.round((from - top - height / 2) / this.host.rowHeight));
        return;
      }
      this.turnTo(this.row());
      column.addEventListener('scrollend', () => column.style.removeProperty('scroll-snap-type'), { once: true });
    };
    column.addEventListener('pointerup', release, { signal: done.signal });
    column.addEventListener('pointercancel', release, { signal: done.signal });
  }
}
