import { isLeft, isPassing } from './restingPlaces';

/** Nobody sees what has come in a control's place, and means it, within this time. */
const SECOND_TAP_MS = 300;
/** From lifting a finger to the next touch. Less than the above: who pauses for 300 ms counts, however roughly he is timed. */
const IN_ONE_GO_MS = 200;
const FINGERTIP = 24;
const LONGEST_ANSWER_MS = 1000;
/** A tap whose place comes later than this is for nobody. */
const LONGEST_WAIT_MS = 3000;

const TEXT = '[contenteditable="true"]';
const FIELD = `input, textarea, ${TEXT}`;
const ROW = '[role="listitem"]';
const CONTROL = `button, a, ${FIELD}, [tabindex]`;

/** All that one touch is told by. */
const TOUCH_EVENTS = [
  ...['pointerdown', 'touchstart', 'pointermove', 'touchmove', 'pointerup', 'pointercancel', 'touchend', 'touchcancel'],
  ...['mousedown', 'mousemove', 'mouseup', 'click'],
] as const;

/** Safari knows nothing of idle moments. */
const whenIdle: typeof requestIdleCallback = self.requestIdleCallback ?? requestAnimationFrame;

const isGone = (control: Element) =>
  !control.isConnected ||
  !!control.closest('[inert]') ||
  isLeft(control) ||
  getComputedStyle(control).pointerEvents === 'none';

const isNear = (a: MouseEvent, b: MouseEvent) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) < FINGERTIP;

/** As the browser does with what is pressed by itself. */
function giveFocus(element: Element, { clientX, clientY }: MouseEvent): void {
  const field = element.closest<HTMLElement>(FIELD);
  field?.focus();
  const caret = field?.matches(TEXT) && document.caretPositionFromPoint?.(clientX, clientY);
  if (caret) getSelection()?.collapse(caret.offsetNode, caret.offset);
}

/**
 * The second of two quick taps is meant for what the first has pressed. When that has left, or is leaving, it goes nowhere:
 * it would press what lies beneath, be it a dialog, a sheet, a toast or a whole screen that closes.
 *
 * Every other tap is for what comes to rest under the finger. People know by heart where that will be, and their pace
 * depends on no motion and no processor. So a click on what passes waits until that has arrived, and holds back those after
 * it. Fingers themselves are held back by nothing: they go where they lie.
 */
export function aimTaps(): void {
  const never = Number.NEGATIVE_INFINITY;
  /** The last click that has pressed something. */
  let first = { control: document.body as Element, click: new MouseEvent('click'), time: never };
  /** The latest touch, and nothing of those before it. */
  let touch = { target: document.body as Element, liftedAt: never, isQuick: false, isEarly: false, isLost: false };
  const waiting: MouseEvent[] = [];
  /** Until then the page may show what was there before the last press. */
  let isAnswered = true;

  const isSecond = (event: MouseEvent) =>
    event.timeStamp - first.time < SECOND_TAP_MS && isNear(event, first.click) && isGone(first.control);

  const remember = (target: Element, click: MouseEvent) => {
    first = { control: target.closest(CONTROL) ?? target, click, time: click.timeStamp };
    isAnswered = false;
    whenIdle(() => (isAnswered = true), { timeout: LONGEST_ANSWER_MS });
  };

  const begin = (event: PointerEvent) => {
    const { timeStamp } = event;
    const target = event.target as Element;
    const isQuick = timeStamp - touch.liftedAt < IN_ONE_GO_MS;
    const isEarly = isPassing(target);
    // In one go with a tap that was for nobody, it is for what that should have led to.
    const isLost = isSecond(event) || (isQuick && (touch.isLost || (isEarly && !waiting.length)));
    touch = { target, liftedAt: timeStamp, isQuick, isEarly, isLost };
  };

  const pressWaiting = (seen?: Element | null, seenTop = 0) => {
    const [click] = waiting;
    if (!click) return;
    const { clientX, clientY } = click;
    const target = document.elementFromPoint(clientX, clientY);
    const top = target?.getBoundingClientRect().top ?? 0;
    const isThere = target && target === seen && Math.abs(top - seenTop) < 1 && isAnswered && !isPassing(target);
    if (isThere || performance.now() - click.timeStamp > LONGEST_WAIT_MS) waiting.shift();
    if (isThere) {
      // As by a key: what lies there has heard of no finger.
      const press = new MouseEvent('click', { bubbles: true, cancelable: true, clientX, clientY });
      remember(target, press);
      giveFocus(target, press);
      target.dispatchEvent(press);
    }
    requestAnimationFrame(() => pressWaiting(target, top));
  };

  /** What the browser makes of a touch for pages that know only a mouse. True when it is to be kept from the page. */
  const answer = (event: MouseEvent): boolean => {
    const target = event.target as Element;
    // A row has answered as the finger left, and something else may lie there by now.
    if (touch.target.closest(ROW)) return isGone(touch.target);
    // On a busy phone the second finger is down before the first tap has been answered.
    if (isSecond(event)) return true;
    const isEarly = !isAnswered || waiting.length > 0 || isPassing(target) || !!target.closest(ROW);
    if (event.type !== 'click') return isEarly;
    if (!isEarly) remember(target, event);
    // Whoever is impatient taps once more.
    else if (!waiting.some((click) => isNear(click, event)) && waiting.push(event) === 1) pressWaiting();
    return isEarly;
  };

  const hear = (event: MouseEvent | PointerEvent | TouchEvent) => {
    const { type } = event;
    // A key's press has no count of taps.
    if (type === 'click' && !event.detail) return;
    if (type === 'pointerdown' && (event as PointerEvent).isPrimary) begin(event as PointerEvent);
    if (type === 'pointerup') touch.liftedAt = event.timeStamp;
    const isPress = type === 'mousedown' || type === 'click';
    if (!touch.isLost && !(isPress && answer(event as MouseEvent))) return;
    event.stopImmediatePropagation();
    // The focus stays where it is.
    if (type === 'mousedown') event.preventDefault();
  };
  for (const type of TOUCH_EVENTS) addEventListener(type, hear, { capture: true });
}
