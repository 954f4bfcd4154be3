import { onTypingMoved, textFieldIn, typingField } from './typingField';

const LARGEST_SHARE = 0.5;
const USERS_EVENTS = [
  ...['touchstart', 'touchend', 'pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click'],
  ...['keydown', 'keyup'],
];

/** `?keyboard=320` in the address asks for one of that height; 0 without. */
export function pretendedHeight(): number {
  const asked = Number(new URLSearchParams(location.search).get('keyboard'));
  return asked > 0 ? Math.min(asked, Math.round(innerHeight * LARGEST_SHARE)) : 0;
}

/**
 * A soft keyboard that is as strict as Safari's: it comes for a `focus()` within an event of the user's alone, and then
 * stays while one field passes the focus on to another. Nobody types without it.
 */
export function pretendKeyboard(moved: (height: number) => void): void {
  let isUp = false;
  let isUsersEvent = false;
  const eventEnd = new MessageChannel();
  eventEnd.port1.onmessage = () => {
    isUsersEvent = false;
  };
  const begin = (event: Event) => {
    if (!event.isTrusted) return;
    if (event instanceof KeyboardEvent && !isUp && textFieldIn(document.activeElement)) {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    isUsersEvent = true;
    eventEnd.port2.postMessage(null);
  };
  for (const type of USERS_EVENTS) addEventListener(type, begin, true);

  const rise = () => {
    if (!textFieldIn(document.activeElement) || !(isUp || isUsersEvent)) return;
    isUp = true;
    // Asked for each field: a flow that goes from one phone's size to the next also changes the keyboard.
    moved(pretendedHeight());
  };
  document.addEventListener('focusin', rise);
  // A touch on the field that has the focus already.
  document.addEventListener('click', ({ target }) => document.activeElement?.contains(target as Node) && rise());
  const { focus } = HTMLElement.prototype;
  HTMLElement.prototype.focus = function (options) {
    focus.call(this, options);
    // The field that has the focus already tells of nothing.
    rise();
  };
  onTypingMoved(() => {
    if (!isUp || typingField() || textFieldIn(document.activeElement)) return;
    isUp = false;
    // The app hears of the focus first.
    requestAnimationFrame(() => !isUp && moved(0));
  });
}
