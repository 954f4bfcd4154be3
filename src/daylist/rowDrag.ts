import type { Surface, SurfaceScroll, SurfaceTouch } from '../platform/listSurface';
import { hapticImpact, hapticSelection } from '../ui/haptics';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { autoScrollIntent, autoScrollSetback, liftedRowTop, SCROLL_NONE, type ZoneSetback } from './rowDragGeometry';
import { autoScrollSpeed } from './rowMetrics';
import type { RowStage } from './rowStage';

export interface PageInsets {
  topInset: number;
  bottomInset: number;
}

interface LiveDrag {
  /** The row's top in the viewport and the finger's y position, both from the moment when the row was lifted. */
  top: number;
  startY: number;
  fingerDeltaY: number;
  zoneSetback: ZoneSetback;
  /**
   * The exact offset that auto-scrolling has reached. It is kept here because the scroll view may round its own offset,
   * and would then lose small steps.
   */
  offset: number;
  lastFrame: number;
}

export interface RowDrag {
  /** Call when the page has scrolled or changed its size. */
  remeasure(): void;
  /** False when the row cannot be lifted now. */
  begin(id: string, touch: SurfaceTouch): boolean;
  move(touch: SurfaceTouch): void;
  end(): ReturnType<RowStage['drop']>;
  abandon(): void;
}

/** Moves a lifted row with the finger, and scrolls the page while the row is near the top or bottom of the screen. */
export function createRowDrag(stage: RowStage, surface: () => Surface | null, insets: () => PageInsets): RowDrag {
  let drag: LiveDrag | null = null;
  let frame = 0;
  let measured: SurfaceScroll | null = null;

  /** Cached, since reading the scroll position can force the browser to lay out the page again. */
  const scrollNow = () => {
    measured ??= surface()?.scroll() ?? null;
    return measured;
  };

  /** Moves the row with the finger, but never under the controls at the page's top and bottom. */
  function follow(): void {
    const scroll = scrollNow();
    if (!drag) return;
    const { topInset, bottomInset } = insets();
    const offset = scroll?.offset ?? 0;
    const listTop = scroll?.top ?? 0;
    const top = drag.top + drag.fingerDeltaY;
    const viewport = scroll?.viewport ?? Number.POSITIVE_INFINITY;
    const drawn = liftedRowTop({ top, rowHeight: ROW_HEIGHT, bandTop: topInset, viewport, bottomInset });
    if (stage.dragTo(drawn + offset - listTop)) hapticSelection();
  }

  function scrollOn(time: number): void {
    const live = surface();
    const scroll = scrollNow();
    if (!drag || !live || !scroll) return;
    frame = requestAnimationFrame(scrollOn);

    const elapsed = drag.lastFrame ? Math.min(time - drag.lastFrame, 50) : 0;
    drag.lastFrame = time;
    const { range, viewport } = scroll;
    const band = { scrollY: scroll.offset, viewport, bottomInset: insets().bottomInset };
    const rowTop = drag.top + drag.fingerDeltaY + scroll.offset;
    drag.zoneSetback = autoScrollSetback(rowTop, ROW_HEIGHT, band, drag.zoneSetback);
    const { dir, depth } = autoScrollIntent(rowTop, ROW_HEIGHT, band, range, drag.zoneSetback);
    if (dir === SCROLL_NONE) {
      drag.offset = scroll.offset;
      return;
    }
    const step = (autoScrollSpeed(depth, range) * elapsed) / 1000;
    drag.offset = Math.min(Math.max(drag.offset + dir * step, 0), range);
    live.scrollTo(drag.offset, false);
    measured = null;
    follow();
  }

  function stop(): void {
    cancelAnimationFrame(frame);
    drag = null;
  }

  return {
    remeasure() {
      measured = null;
    },
    begin(id, touch) {
      const drawn = stage.lift(id);
      if (!drawn) return false;
      measured = null;
      const scroll = scrollNow();
      const offset = scroll?.offset ?? 0;
      const rowTop = (scroll?.top ?? 0) + drawn.motion.y.get();
      const band = {
        scrollY: offset,
        viewport: scroll?.viewport ?? Number.POSITIVE_INFINITY,
        bottomInset: insets().bottomInset,
      };
      const zoneSetback = autoScrollSetback(rowTop, ROW_HEIGHT, band);
      drag = { top: rowTop - offset, startY: touch.windowY, fingerDeltaY: 0, zoneSetback, offset, lastFrame: 0 };
      hapticImpact('medium');
      frame = requestAnimationFrame(scrollOn);
      return true;
    },
    move({ windowY }) {
      if (!drag) return;
      drag.fingerDeltaY = windowY - drag.startY;
      follow();
    },
    end() {
      stop();
      return stage.drop();
    },
    abandon() {
      stop();
      stage.abandonDrag();
    },
  };
}
