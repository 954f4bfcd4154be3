import { hearFirst } from './hearFirst';

const TOAST_CONTROL = '[data-toast-control]';

/** The text around a toast's control. It tells one toast from the next, since both use the same control element. */
const offerOf = (control: Element) => control.parentElement?.textContent ?? '';

let control: HTMLElement | null = null;
let origin: HTMLElement | null = null;

/** Where the focus was before the tab key reached a toast's control. */
export const originOf = (element: Element): HTMLElement[] => (element === control && origin ? [origin] : []);

/**
 * A toast with its "Undo" is soon gone, so the Tab key reaches the toast's control first. The next Tab goes on from the
 * element that had the focus before. If the toast leaves, that element gets the focus back.
 */
export function reachToastControls(): void {
  const passed = new WeakMap<Element, string>();

  hearFirst(document, 'keydown', (event) => {
    if (event.key !== 'Tab') return;
    const active = document.activeElement as HTMLElement;
    if (active === control) {
      // The focus returns to where it was before the toast. The browser then moves it on, but with Shift it stays.
      origin?.focus({ preventScroll: true });
      if (event.shiftKey) event.preventDefault();
      return;
    }
    const next = document.querySelector<HTMLElement>(TOAST_CONTROL);
    if (!next || event.shiftKey || passed.get(next) === offerOf(next)) return;
    event.preventDefault();
    passed.set(next, offerOf(next));
    [control, origin] = [next, active];
    next.focus({ preventScroll: true });
  });
  // A press elsewhere would leave the focus on the toast, which would then stay for good.
  hearFirst(document, 'pointerdown', ({ target }) => {
    if (control && document.activeElement === control && !control.contains(target as Node)) control.blur();
  });
}
