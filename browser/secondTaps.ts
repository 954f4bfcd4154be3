/** Nobody sees what has come in a control's place, and means it, within this time. */
const SECOND_TAP_MS = 300;
const FINGERTIP = 24;

const CONTROL = 'button, a, input, textarea, [tabindex]';

/** All that one touch is told by, in this order. */
const TOUCH_EVENTS = [
  ...['pointerdown', 'touchstart', 'pointermove', 'touchmove', 'pointerup', 'pointercancel', 'touchend', 'touchcancel'],
  ...['mousedown', 'mousemove', 'mouseup', 'click'],
] as const;

const isGone = (control: Element) =>
  !control.isConnected || !!control.closest('[inert]') || getComputedStyle(control).pointerEvents === 'none';

/**
 * The second of two quick taps is meant for what the first has pressed. When that has left, or is leaving, it goes nowhere:
 * it would press what lies beneath, be it a dialog, a sheet, a toast or a whole screen that closes.
 */
export function loseSecondTaps(): void {
  let first = { control: document.body as Element, x: 0, y: 0, time: Number.NEGATIVE_INFINITY };
  let isLost = false;
  const isSecond = ({ clientX, clientY, timeStamp }: MouseEvent) =>
    timeStamp - first.time < SECOND_TAP_MS &&
    Math.hypot(clientX - first.x, clientY - first.y) < FINGERTIP &&
    isGone(first.control);

  const hear = (event: MouseEvent | PointerEvent | TouchEvent) => {
    const isClick = event.type === 'click';
    // A key's press.
    if (isClick && event.detail === 0) return;
    if (event.type === 'pointerdown' && (event as PointerEvent).isPrimary) isLost = isSecond(event as PointerEvent);
    // On a busy phone the second finger is down before the first tap has been answered.
    if (isClick) isLost ||= isSecond(event as MouseEvent);
    if (isLost) {
      event.stopImmediatePropagation();
      // The focus stays where it is.
      if (event.type === 'mousedown') event.preventDefault();
      if (isClick) isLost = false;
    } else if (isClick) {
      const { target, clientX: x, clientY: y, timeStamp: time } = event as MouseEvent;
      first = { control: (target as Element).closest(CONTROL) ?? (target as Element), x, y, time };
    }
  };
  for (const type of TOUCH_EVENTS) addEventListener(type, hear, { capture: true });
}
