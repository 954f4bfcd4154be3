import { isHidden, isOnHiddenScreen } from '../focus/hiddenParts';
import { TEXT_FIELD } from '../focus/typingField';
import { type Aim, isUnsettled, newestLayer, restingAt } from './restingPlaces';

/** Nobody sees what has come in a control's place, and means it, within this time. */
const SECOND_TAP_MS = 300;
/** From lifting a finger to the next touch. Less than the above, so that a pause of 300 ms counts, however roughly timed. */
const BY_HEART_MS = 250;
const FINGERTIP = 24;
/** A tap whose aim comes later than this is for nobody. */
const LONGEST_WAIT_MS = 3000;

const CONTROL = `button, a, ${TEXT_FIELD}, [tabindex]`;

/** All that one touch is told by, in this order. */
const TOUCH_EVENTS = [
  ...['pointerdown', 'touchstart', 'pointermove', 'touchmove', 'pointerup', 'pointercancel', 'touchend', 'touchcancel'],
  ...['mousedown', 'mousemove', 'mouseup', 'click'],
] as const;

const isGone = (control: Element) =>
  !control.isConnected ||
  !!control.closest('[inert]') ||
  isOnHiddenScreen(control) ||
  getComputedStyle(control).pointerEvents === 'none';

const controlAround = (target: Element) => target.closest(CONTROL) ?? target;

type Place = Pick<MouseEvent, 'clientX' | 'clientY'>;
const isNear = (a: Place, b: Place) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) < FINGERTIP;

/** As the browser does with what is pressed by itself. */
function giveFocus({ element, x, y }: Aim): void {
  const field = element.closest<HTMLElement>(TEXT_FIELD);
  field?.focus();
  const caret = field?.isContentEditable && document.caretPositionFromPoint?.(x, y);
  if (caret) getSelection()?.collapse(caret.offsetNode, caret.offset);
}

/** A screen reader may press what it has found before something came over it. No finger gets there. */
const isBuried = (target: Element, { pointerType, clientX, clientY }: PointerEvent) =>
  pointerType !== 'touch' && isHidden(target) && document.elementFromPoint(clientX, clientY) !== target;

interface Touch extends Place {
  time: number;
  liftedAt: number;
  /** What the finger came down on, or what comes to rest there. Null for nobody; undefined before that has come. */
  goal?: Aim | null;
  /** The goal, or what it is a part of. */
  control?: Element;
  /** The finger came down on something else. */
  isAside: boolean;
}

/** Compatibility mouse events come late, but tell where the finger was. */
const isOf = (touch: Touch, event: MouseEvent | PointerEvent | TouchEvent) =>
  touch.time <= event.timeStamp && (!/mouse|click/.test(event.type) || isNear(touch, event as MouseEvent));

const isPress = ({ type }: Event) => type === 'mousedown' || type === 'click';

/** A press is for what the finger came down on, which may have made way by then. Touch adjustment can aim it at a neighbour. */
const isStillThere = ({ control, clientX, clientY }: Touch) =>
  !!control?.contains(document.elementFromPoint(clientX, clientY));

interface Tap {
  click: MouseEvent;
  /** The click itself is timed when a busy phone comes to make it. */
  liftedAt: number;
}

/**
 * The second of two quick taps is meant for what the first has pressed. When that has left, or is leaving, it goes nowhere:
 * it would press what lies beneath, be it a dialog, a sheet, a toast or a whole screen that closes.
 *
 * Every other touch is for what comes to rest under the finger. People know by heart where that will be, and their pace
 * depends on no motion and no processor. No touch holds back another one.
 */
export function aimTaps(): void {
  const never = Number.NEGATIVE_INFINITY;
  let first = { control: document.body as Element, clientX: 0, clientY: 0, time: never, liftedAt: never };
  /** On a busy phone the next finger is down before the page hears that the last one has tapped. */
  let touches: Touch[] = [];
  /** Taps for what has yet to come. */
  const waiting = new Set<Tap>();
  let isOwnEvent = false;

  const isSecond = (event: MouseEvent) =>
    event.timeStamp - first.time < SECOND_TAP_MS && isNear(event, first) && isGone(first.control);
  const remember = (target: Element, { click: { clientX, clientY, timeStamp: time }, liftedAt }: Tap) => {
    first = { control: controlAround(target), clientX, clientY, time, liftedAt };
  };
  const tell = (target: Element, event: Event) => {
    isOwnEvent = true;
    target.dispatchEvent(event);
    isOwnEvent = false;
  };

  const begin = (event: PointerEvent) => {
    const { clientX, clientY, timeStamp: time } = event;
    const target = event.target as Element;
    const isAside = isUnsettled(target);
    const isLost =
      isSecond(event) ||
      isBuried(target, event) ||
      (isAside && time - first.liftedAt < BY_HEART_MS && !newestLayer()?.contains(first.control));
    const seen = { element: target, x: clientX, y: clientY };
    const goal = isLost ? null : isAside ? restingAt(event) : seen;
    const control = goal ? controlAround(goal.element) : undefined;
    touches = [...touches.slice(-2), { clientX, clientY, time, liftedAt: time, goal, control, isAside }];
    // The pointer of a synthetic event cannot be captured.
    if (!goal || !isAside || !event.isTrusted) return;
    // A hold is as long as the finger was down, however late a busy page hears of it.
    tell(goal.element, Object.defineProperty(new PointerEvent(event.type, event), 'timeStamp', { value: time }));
    // The rest of the touch then goes there by itself.
    goal.element.setPointerCapture(event.pointerId);
  };

  const press = (pressed: Aim, tap: Tap) => {
    // What it waited for came, was pressed and has left again.
    if (isSecond(tap.click)) return;
    remember(pressed.element, tap);
    giveFocus(pressed);
    tell(pressed.element, new MouseEvent(tap.click.type, tap.click));
  };
  const pressOnceThere = (tap: Tap, aim?: Aim) => {
    const now = restingAt(tap.click);
    // The finger's way up may have been answered, and something else be on its way.
    const there = !aim || (now && controlAround(aim.element).contains(now.element)) ? now : aim;
    waiting.delete(tap);
    if (there) press(there, tap);
    else if (performance.now() - tap.liftedAt < LONGEST_WAIT_MS) {
      waiting.add(tap);
      requestAnimationFrame(() => pressOnceThere(tap));
    }
  };
  /** Whoever is impatient taps once more. */
  const isWaiting = ({ click }: Tap) => [...waiting].some((other) => isNear(other.click, click));

  const hear = (event: MouseEvent | PointerEvent | TouchEvent) => {
    const target = event.target as Element;
    const isClick = event.type === 'click';
    // A key's press has no count of taps.
    if (isOwnEvent || (isClick && !event.detail)) return;
    if (event.type === 'pointerdown' && (event as PointerEvent).isPrimary) begin(event as PointerEvent);
    const touch = touches.findLast((one) => isOf(one, event));
    if (!touch) return;
    if (event.type === 'pointerup') touch.liftedAt = event.timeStamp;
    const { goal, control, isAside, liftedAt } = touch;

    const isThere = !!control?.contains(target);
    const isHeard = isAside
      ? isThere && event.type !== 'pointerdown'
      : isThere || (!!goal && (!isPress(event) || isStillThere(touch)));
    const tap = isClick && { click: event as MouseEvent, liftedAt };
    if (!isHeard) {
      event.stopImmediatePropagation();
      // The focus stays where it is.
      if (event.type === 'mousedown') event.preventDefault();
      if (tap && isAside && goal !== null && !isWaiting(tap)) pressOnceThere(tap, goal);
    } else if (tap) remember(target, tap);
    if (isClick || event.type === 'pointercancel') touches = touches.filter((one) => one !== touch);
  };
  for (const type of TOUCH_EVENTS) addEventListener(type, hear, { capture: true });
}
