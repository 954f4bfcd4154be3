const TOAST_CONTROL = '[data-toast-control]';

/** What stands around it. The control itself stays when this becomes another offer. */
const offerOf = (control: Element) => control.parentElement?.textContent ?? '';

let control: HTMLElement | null = null;
let origin: HTMLElement | null = null;

/** Where the focus was before the tab key reached a toast's control. */
export const originOf = (element: Element): HTMLElement[] => (element === control && origin ? [origin] : []);

/**
 * What a toast offers is soon gone: the tab key reaches it next, from wherever the focus is, and then goes on from there.
 * When the toast leaves, the focus returns there.
 */
export function reachToastControls(): void {
  const passed = new WeakMap<Element, string>();

  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Tab') return;
      const active = document.activeElement as HTMLElement;
      if (active === control) {
        // The browser takes its step from where the focus is by then.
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
  // Elsewhere a press leaves the focus where it is, and the toast would stay for good.
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (control && document.activeElement === control && !control.contains(target as Node)) control.blur();
    },
    true,
  );
}
