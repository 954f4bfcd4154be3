import { hearFirst } from '../focus/hearFirst';

/** How far a pressed mouse moves, in pixels, before it pulls. */
const SLOP = 10;
/** How far a page is pulled, in pixels, before it turns. */
const TURN = 50;

function pagesAround(target: Element): HTMLElement | null {
  for (let view: Element | null = target; view; view = view.parentElement)
    if (getComputedStyle(view).scrollSnapType === 'x mandatory') return view as HTMLElement;
  return null;
}

/** Lets a mouse pull pages that lie side by side, such as photos. Browsers scroll them only by fingers and trackpads. */
export function pullPagesByMouse(): void {
  let start: PointerEvent | null = null;
  let pages: HTMLElement | null = null;
  let from = 0;

  hearFirst(window, 'pointerdown', (event) => {
    start = event.pointerType === 'mouse' && event.button === 0 ? event : null;
  });
  hearFirst(window, 'pointermove', ({ clientX, clientY, pointerId }) => {
    if (!start) return;
    const dx = clientX - start.clientX;
    const dy = clientY - start.clientY;
    if (!pages) {
      if (Math.hypot(dx, dy) < SLOP) return;
      pages = Math.abs(dx) > Math.abs(dy) ? pagesAround(start.target as Element) : null;
      if (!pages) {
        start = null;
        return;
      }
      // Otherwise the release would click the button that was pressed, since it moves with the mouse.
      pages.setPointerCapture(pointerId);
      pages.style.scrollSnapType = 'none';
      from = pages.scrollLeft;
    }
    pages.scrollLeft = from - dx;
  });
  hearFirst(window, 'pointerup', () => {
    start = null;
    if (!pages) return;
    const { scrollLeft, clientWidth } = pages;
    const way = scrollLeft - from;
    const round = way > TURN ? Math.ceil : way < -TURN ? Math.floor : Math.round;
    pages.scrollBy({ left: round(scrollLeft / clientWidth) * clientWidth - scrollLeft, behavior: 'smooth' });
    // Only now: before the scroll has begun, the browser would jump to the nearest page.
    pages.style.removeProperty('scroll-snap-type');
    pages = null;
  });
}
