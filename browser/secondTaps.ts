/** Nobody sees what has come in a control's place, and means it, within this time. */
const SECOND_TAP_MS = 300;
const FINGERTIP = 24;

const CONTROL = 'button, a, input, textarea, [tabindex]';

/** All that one touch is told by, in this order. */
const TOUCH_EVENTS = [
  ...['pointerdown', 'touchstart', 'pointermove', 'touchmove', 'pointerup', 'pointercancel', 'touchend', 'touchcancel'],
  ...['mousedown', 'mousemove', 'mouseup', 'click'],
] as const;

const SCREEN = '[data-screen]';

/** On a screen that is being covered, or slides away: it still lies there, but a touch on it is for nobody. */
const isLeft = (target: Element) => !!target.closest(SCREEN)?.closest('[aria-hidden="true"]');

/** On a screen that still slides in: nobody aims at what passes there. */
function isPassing(target: Element): boolean {
  const place = target.closest(SCREEN)?.getBoundingClientRect();
  return !!place && Math.max(place.left, place.top) > FINGERTIP;
}

const isGone = (control: Element) =>
  !control.isConnected ||
  !!control.closest('[inert]') ||
  isLeft(control) ||
  getComputedStyle(control).pointerEvents === 'none';

/**
 * The second of two quick taps is meant for what the first has pressed. When that has left, or is leaving, it goes nowhere:
 * it would press what lies beneath, be it a dialog, a sheet, a toast or a whole screen that closes.
 */
export function loseSecondTaps(): void {
  let first = { control: document.body as Element, x: 0, y: 0, time: Number.NEGATIVE_INFINITY };
  let isLost = false;
  const isSoon = ({ timeStamp }: Event) => timeStamp - first.time < SECOND_TAP_MS;
  const isSecond = (event: MouseEvent) =>
    isSoon(event) && Math.hypot(event.clientX - first.x, event.clientY - first.y) < FINGERTIP && isGone(first.control);

  const hear = (event: MouseEvent | PointerEvent | TouchEvent) => {
    const target = event.target as Element;
    const isClick = event.type === 'click';
    // A key's press has no count of taps.
    if (isClick && !event.detail) return;
    if (event.type === 'pointerdown' && (event as PointerEvent).isPrimary)
      isLost = isSecond(event as PointerEvent) || isLeft(target) || isPassing(target);
    // On a busy phone the second finger is down before the first tap has been answered.
    if (isClick) isLost ||= isSecond(event as MouseEvent) || (isLeft(target) && isSoon(event));
    if (isLost) {
      event.stopImmediatePropagation();
      // The focus stays where it is.
      if (event.type === 'mousedown') event.preventDefault();
    } else if (isClick) {
      const { clientX: x, clientY: y, timeStamp: time } = event as MouseEvent;
      first = { control: target.closest(CONTROL) ?? target, x, y, time };
    }
    if (isClick) isLost = false;
  };
  for (const type of TOUCH_EVENTS) addEventListener(type, hear, { capture: true });
}
