import { hearFirst } from '../focus/hearFirst';
import { closestWhere } from './closestWhere';

/** How far a pressed mouse moves, in pixels, before it turns a page. */
const TURN = 50;

/** Lets a mouse pull pages that lie side by side, such as photos. Browsers scroll them only by fingers and trackpads. */
export function turnPagesByMouse(): void {
  let start: PointerEvent | null = null;
  hearFirst(window, 'pointerdown', (event) => {
    start = event.pointerType === 'mouse' && event.button === 0 ? event : null;
  });
  hearFirst(window, 'pointermove', ({ clientX, clientY, pointerId }) => {
    const way = start ? clientX - start.clientX : 0;
    if (!start || Math.abs(way) < TURN) return;
    const isPaged = (view: Element) => getComputedStyle(view).scrollSnapType === 'x mandatory';
    const pages = Math.abs(way) > Math.abs(clientY - start.clientY) && closestWhere(start.target as Element, isPaged);
    start = null;
    if (!pages) return;
    // Otherwise the release would click the button that was pressed, since it moves with the mouse.
    pages.setPointerCapture(pointerId);
    pages.scrollBy({ left: -Math.sign(way) * pages.clientWidth, behavior: 'smooth' });
  });
  hearFirst(window, 'pointerup', () => {
    start = null;
  });
}
