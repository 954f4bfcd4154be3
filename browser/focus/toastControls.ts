const TOAST_CONTROL = '[data-toast-control]';

/** The text around a control, which tells one offer from the next: the toast reuses the control itself. */
const offerOf = (control: Element) => control.parentElement?.textContent ?? '';

let control: HTMLElement | null = null;
let origin: HTMLElement | null = null;

/** Where the focus was before the tab key reached a toast's control. */
export const originOf = (element: Element): HTMLElement[] => (element === control && origin ? [origin] : []);

/**
 * A toast's offer is soon gone, so the Tab key reaches its control next, from wherever the focus is. Another Tab goes
 * on from that earlier place, and the focus returns there when the toast leaves.
 */
export function reachToastControls(): void {
  const passed = new WeakMap<Element, string>();

  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Tab') return;
      const active = document.activeElement as HTMLElement;
      if (active === control) {
        // From here the browser moves on to the next control. With Shift, the focus stays here.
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
    },
    true,
  );
  // A press elsewhere would leave the focus on the toast, which would then stay for good.
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (control && document.activeElement === control && !control.contains(target as Node)) control.blur();
    },
    true,
  );
}
