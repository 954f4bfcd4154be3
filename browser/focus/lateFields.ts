import { HOLDS_KEYBOARD_MARK, textFieldIn } from './typingField';

// Safari brings a keyboard only for a focus within a user gesture. The keyboard then stays for whatever field the focus is
// passed on to.

/** A field that has not come by then will not, even on a slow phone. */
const LONGEST_WAIT_MS = 10_000;

/** Brings the keyboard for a field that will take the focus later. What is typed until then goes into that. */
export function callKeyboard(): void {
  if (textFieldIn(document.activeElement)) return;
  const holder = document.createElement('input');
  holder.setAttribute(HOLDS_KEYBOARD_MARK, '');
  document.body.append(holder);
  holder.focus({ preventScroll: true });
  const waiting = setTimeout(() => holder.blur(), LONGEST_WAIT_MS);
  const passOn = () => {
    holder.remove();
    if (holder.value && textFieldIn(document.activeElement)) document.execCommand('insertText', false, holder.value);
  };
  holder.addEventListener('blur', () => {
    clearTimeout(waiting);
    // By then the field has the focus, and has selected what is to be replaced. The next key comes in a later task.
    queueMicrotask(passOn);
  });
}

/** A field that a held finger has opened takes the focus once more as the finger leaves. */
export function refocusHeldFields(): void {
  let before: Element | null = null;
  const options = { capture: true, passive: true };
  window.addEventListener(
    'touchstart',
    ({ touches }) => {
      if (touches.length === 1) before = document.activeElement;
    },
    options,
  );
  window.addEventListener(
    'touchend',
    () => {
      const field = textFieldIn(document.activeElement);
      if (field !== before) field?.focus({ preventScroll: true });
    },
    options,
  );
}
