/** Nobody sees what has come in a control's place, and means it, within this time. */
const SECOND_TAP_MS = 300;
const FINGERTIP = 24;

const FIELD = 'input, textarea';
const CONTROL = `button, a, ${FIELD}, [tabindex]`;

/** All that one touch is told by, in this order. */
const TOUCH_EVENTS = [
  ...['pointerdown', 'touchstart', 'pointermove', 'touchmove', 'pointerup', 'pointercancel', 'touchend', 'touchcancel'],
  ...['mousedown', 'mousemove', 'mouseup', 'click'],
] as const;

const SCREEN = '[data-screen]';
/** The mark says how far below its highest place a sheet that is on its way up comes to rest. */
const RISING_SHEET = '[data-rises-to]';

/** On a screen that is being covered, or slides away: it still lies there, but a touch on it is for nobody. */
const isLeft = (target: Element) => !!target.closest(SCREEN)?.closest('[aria-hidden="true"]');

const isGone = (control: Element) =>
  !control.isConnected ||
  !!control.closest('[inert]') ||
  isLeft(control) ||
  getComputedStyle(control).pointerEvents === 'none';

/**
 * While a screen or a sheet slides in, it is pressed by heart, where a control will stand: nobody aims at what passes there.
 * So a tap is for what lies under it once all has arrived.
 */
function meantBy({ target, clientX, clientY }: MouseEvent): Element {
  const sheets = [...document.querySelectorAll<HTMLElement>(RISING_SHEET)];
  const screens = [...document.querySelectorAll<HTMLElement>(SCREEN)].filter(
    (screen) => /[1-9]/.test(screen.style.transform) && !isLeft(screen),
  );
  if (!sheets.length && !(screens.length && (target as Element).closest(SCREEN))) return target as Element;
  const sliding = [...sheets, ...screens];
  const places = sliding.map(({ style }) => style.transform);
  for (const { style, dataset } of sliding) style.transform = `translateY(${dataset.risesTo ?? 0}px)`;
  const meant = document.elementFromPoint(clientX, clientY);
  sliding.forEach(({ style }, index) => {
    style.transform = places[index];
  });
  return meant ?? (target as Element);
}

/**
 * The second of two quick taps is meant for what the first has pressed. When that has left, or is leaving, it goes nowhere:
 * it would press what lies beneath, be it a dialog, a sheet, a toast or a whole screen that closes.
 */
export function loseSecondTaps(): void {
  let first = { control: document.body as Element, x: 0, y: 0, time: Number.NEGATIVE_INFINITY };
  let isRepeated = false;
  let isLost = false;
  const isSoon = ({ timeStamp }: Event) => timeStamp - first.time < SECOND_TAP_MS;
  const isSecond = (event: MouseEvent) =>
    isSoon(event) && Math.hypot(event.clientX - first.x, event.clientY - first.y) < FINGERTIP && isGone(first.control);

  const hearClick = (event: MouseEvent) => {
    const target = event.target as Element;
    const meant = meantBy(event);
    // On a busy phone the second finger is down before the first tap has been answered.
    const isForNobody = isRepeated || isSecond(event) || isLeft(meant) || (isLeft(target) && isSoon(event));
    isRepeated = isLost = false;
    const control = meant.closest(CONTROL) ?? meant;
    const { clientX: x, clientY: y, timeStamp: time } = event;
    if (!isForNobody) first = { control, x, y, time };
    if (!isForNobody && control.contains(target)) return;
    event.stopImmediatePropagation();
    if (isForNobody) return;
    if (control.matches(FIELD)) (control as HTMLElement).focus();
    // Without a count of taps, as a key's press.
    meant.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, clientX: x, clientY: y }));
  };

  const hear = (event: MouseEvent | PointerEvent | TouchEvent) => {
    if (event.type === 'click') {
      // A key's press has no count of taps.
      if (event.detail) hearClick(event as MouseEvent);
      return;
    }
    if (event.type === 'pointerdown' && (event as PointerEvent).isPrimary) {
      isRepeated = isSecond(event as PointerEvent);
      isLost = isRepeated || isLeft(event.target as Element);
    }
    if (!isLost) return;
    event.stopImmediatePropagation();
    // The focus stays where it is.
    if (event.type === 'mousedown') event.preventDefault();
  };
  for (const type of TOUCH_EVENTS) addEventListener(type, hear, { capture: true });
}
